#include "areas/payroll/codes.hpp"

#include "store/page_table.hpp"

namespace orvane {

const PageTable payroll_tables[] = {
    {"LRE_COLUMNS", lre_columns}, {"LRE_AFPS", lre_afps},         {"LRE_ISAPRES", lre_isapres},
    {"CCAF_NAMES", ccaf_names},   {"MUTUAL_NAMES", mutual_names},
};

const vector<string>& ccaf_names() {
    static const vector<string> names = {"Sin caja de compensación", "Los Andes", "La Araucana", "Los Héroes",
                                         "18 de Septiembre"};
    return names;
}

const vector<string>& mutual_names() {
    static const vector<string> names = {"ISL", "ACHS", "Mutual de Seguridad CChC", "IST"};
    return names;
}

const vector<LreCode>& lre_afps() {
    static const vector<LreCode> codes = {
        {31, "Capital"},   {13, "Cuprum"}, {14, "Habitat"}, {103, "Modelo"},
        {11, "PlanVital"}, {6, "Provida"}, {19, "Uno"},
    };
    return codes;
}

const vector<LreCode>& lre_isapres() {
    static const vector<LreCode> codes = {
        {3, "Banmédica"}, {4, "Colmena"},     {4, "Colmena Golden Cross"},
        {9, "Consalud"},  {1, "Cruz Blanca"}, {12, "Vida Tres"},
    };
    return codes;
}

const vector<LreCode>& lre_columns() {
    static const vector<LreCode> columns = {
        {1101, "Rut trabajador"},
        {1102, "Fecha inicio contrato"},
        {1103, "Fecha de término de contrato"},
        {1104, "Causal de término del contrato"},
        {1105, "Región de prestación de los servicios"},
        {1106, "Comuna de prestación de los servicios"},
        {1170, "Tipo de impuesto a la renta"},
        {1146, "Técnico extranjero exención de cotizaciones previsionales (ley 18.156)"},
        {1107, "Código tipo de jornada"},
        {1108, "Persona con discapacidad/pensionado por invalidez"},
        {1109, "Pensionado por vejez"},
        {1141, "AFP"},
        {1142, "IPS (ExINP)"},
        {1143, "FONASA / ISAPRE"},
        {1151, "AFC"},
        {1110, "CCAF"},
        {1152, "Org. administrador ley 16.744"},
        {1111, "Número cargas familiares legales autorizadas"},
        {1112, "Número de cargas familiares maternales"},
        {1113, "Número de cargas familiares invalidez"},
        {1114, "Tramo asignación familiar"},
        {1171, "Rut organización sindical 1"},
        {1172, "Rut organización sindical 2"},
        {1173, "Rut organización sindical 3"},
        {1174, "Rut organización sindical 4"},
        {1175, "Rut organización sindical 5"},
        {1176, "Rut organización sindical 6"},
        {1177, "Rut organización sindical 7"},
        {1178, "Rut organización sindical 8"},
        {1179, "Rut organización sindical 9"},
        {1180, "Rut organización sindical 10"},
        {1115, "Número días trabajados en el mes"},
        {1116, "Número días de licencia médica en el mes"},
        {1117, "Número días de vacaciones en el mes"},
        {1118, "Subsidio trabajador joven"},
        {1154, "Puesto trabajo pesado"},
        {1155, "Ahorro previsional voluntario individual"},
        {1157, "Ahorro previsional voluntario colectivo"},
        {1131, "Indemnización a todo evento (Art. 164)"},
        {1132, "Tasa indemnización a todo evento (Art. 164)"},
        {2101, "Sueldo"},
        {2102, "Sobresueldo"},
        {2103, "Comisiones (mensual)"},
        {2104, "Semana corrida mensual (Art. 45)"},
        {2105, "Participación (mensual)"},
        {2106, "Gratificación (mensual)"},
        {2107, "Recargo 30% día domingo (Art. 38)"},
        {2108, "Remuneración variable pagada en vacaciones (Art. 71)"},
        {2109, "Remuneración variable pagada en clausura (Art. 38 DFL 2)"},
        {2110, "Aguinaldo"},
        {2111, "Bonos u otras remuneraciones fijas mensuales"},
        {2112, "Tratos (mensual)"},
        {2113, "Bonos u otras remuneraciones variables mensuales o superiores a un mes"},
        {2114, "Ejercicio opción no pactada en contrato (Art. 17 N°8 LIR)"},
        {2115, "Beneficios en especie constitutivos de remuneración"},
        {2116, "Remuneraciones bimestrales (devengo en dos meses)"},
        {2117, "Remuneraciones trimestrales (devengo en tres meses)"},
        {2118, "Remuneraciones cuatrimestral (devengo en cuatro meses)"},
        {2119, "Remuneraciones semestrales (devengo en seis meses)"},
        {2120, "Remuneraciones anuales (devengo en doce meses)"},
        {2121, "Participación anual (devengo en doce meses)"},
        {2122, "Gratificación anual (devengo en doce meses)"},
        {2123, "Otras remuneraciones superiores a un mes"},
        {2124, "Pago por horas de trabajo sindical"},
        {2161, "Sueldo empresarial"},
        {2201, "Subsidio por incapacidad laboral por licencia médica - total mensual"},
        {2202, "Beca de estudio (Art. 17 N°18 LIR)"},
        {2203, "Gratificaciones de zona (Art. 17 N°27)"},
        {2204, "Otros ingresos no constitutivos de renta (Art. 17 N°29 LIR)"},
        {2301, "Colación total mensual (Art. 41)"},
        {2302, "Movilización total mensual (Art. 41)"},
        {2303, "Viáticos total mensual (Art. 41)"},
        {2304, "Asignación de pérdida de caja total mensual (Art. 41)"},
        {2305, "Asignación de desgaste herramienta total mensual (Art. 41)"},
        {2311, "Asignación familiar legal total mensual (Art. 41)"},
        {2306, "Gastos por causa del trabajo (Art. 41)"},
        {2307, "Gastos por cambio de residencia (Art. 53)"},
        {2308, "Sala cuna (Art. 203)"},
        {2309, "Asignación trabajo a distancia o teletrabajo"},
        {2347, "Depósito convenido hasta UF 900"},
        {2310, "Alojamiento por razones de trabajo (Art. 17 N°14 LIR)"},
        {2312, "Asignación de traslación (Art. 17 N°15 LIR)"},
        {2313, "Indemnización por feriado legal"},
        {2314, "Indemnización años de servicio"},
        {2315, "Indemnización sustitutiva del aviso previo"},
        {2316, "Indemnización fuero maternal (Art. 163 bis)"},
        {2331, "Indemnización a todo evento (Art. 164)"},
        {2417, "Indemnizaciones voluntarias tributables"},
        {2418, "Indemnizaciones contractuales tributables"},
        {3141, "Cotización obligatoria previsional (AFP o IPS)"},
        {3143, "Cotización obligatoria salud 7%"},
        {3144, "Cotización voluntaria para salud"},
        {3151, "Cotización AFC - trabajador"},
        {3146, "Cotizaciones técnico extranjero para seguridad social fuera de Chile"},
        {3147, "Descuento depósito convenido hasta UF 900 anual"},
        {3155, "Cotización ahorro previsional voluntario individual modalidad A"},
        {3156, "Cotización ahorro previsional voluntario individual modalidad B hasta UF 50"},
        {3157, "Cotización ahorro previsional voluntario colectivo modalidad A"},
        {3158, "Cotización ahorro previsional voluntario colectivo modalidad B hasta UF 50"},
        {3161, "Impuesto retenido por remuneraciones"},
        {3162, "Impuesto retenido por indemnizaciones"},
        {3163, "Mayor retención de impuestos solicitada por el trabajador"},
        {3164, "Impuesto retenido por reliquidación remuneraciones devengadas en otros períodos"},
        {3165, "Diferencia de impuesto por reliquidación remuneraciones devengadas en este período"},
        {3166, "Retención préstamo clase media 2020 (Ley 21.252)"},
        {3167, "Rebaja zona extrema DL 889"},
        {3171, "Cuota sindical 1"},
        {3172, "Cuota sindical 2"},
        {3173, "Cuota sindical 3"},
        {3174, "Cuota sindical 4"},
        {3175, "Cuota sindical 5"},
        {3176, "Cuota sindical 6"},
        {3177, "Cuota sindical 7"},
        {3178, "Cuota sindical 8"},
        {3179, "Cuota sindical 9"},
        {3180, "Cuota sindical 10"},
        {3110, "Crédito social CCAF"},
        {3181, "Cuota vivienda o educación (Art. 58)"},
        {3182, "Crédito cooperativas de ahorro (Art 54. Ley Coop.)"},
        {3183, "Otros descuentos autorizados y solicitados por el trabajador"},
        {3154, "Cotización adicional trabajo pesado - trabajador"},
        {3184, "Donaciones culturales y de reconstrucción"},
        {3185, "Otros descuentos (Art. 58)"},
        {3186, "Pensiones de alimentos"},
        {3187, "Descuento mujer casada (Art. 59)"},
        {3188, "Descuentos por anticipos y préstamos"},
        {4151, "Aporte AFC - empleador"},
        {4152, "Aporte empleador seguro accidentes del trabajo y Ley SANNA (Ley 16.744)"},
        {4131, "Aporte empleador indemnización a todo evento (Art. 164)"},
        {4154, "Aporte adicional trabajo pesado - empleador"},
        {4155, "Aporte empleador seguro invalidez y sobrevivencia"},
        {4157, "Aporte empleador ahorro previsional voluntario colectivo"},
        {5201, "Total haberes"},
        {5210, "Total haberes imponibles y tributables"},
        {5220, "Total haberes imponibles no tributables"},
        {5230, "Total haberes no imponibles y no tributables"},
        {5240, "Total haberes no imponibles y tributables"},
        {5301, "Total descuentos"},
        {5361, "Total descuentos impuestos a las remuneraciones"},
        {5362, "Total descuentos impuestos por indemnizaciones"},
        {5341, "Total descuentos por cotizaciones del trabajador"},
        {5302, "Total otros descuentos"},
        {5410, "Total aportes empleador"},
        {5501, "Total líquido"},
        {5502, "Total indemnizaciones"},
        {5564, "Total indemnizaciones tributables"},
        {5565, "Total indemnizaciones no tributables"},
    };
    return columns;
}

}  // namespace orvane
