#include "areas/customers/credit.hpp"
#include "store/page_table.hpp"

namespace orvane {

const vector<CreditDocKind> credit_doc_kinds = {
    {"situacion_sii", "Situación tributaria en el SII", false, 30,
     "En el sitio del SII, en la consulta de situación tributaria de terceros. Solo necesitas el RUT del cliente.",
     "Haz tú la consulta y guarda una copia con la fecha; no te fíes de un pantallazo que te manden.",
     "Que tenga inicio de actividades y no término de giro,"
     " que su giro calce con lo que te compra y que haya timbrado documentos hace poco."
     " Si es una persona sin negocio, marca «No aplica»."},
    {"carpeta_tributaria", "Carpeta tributaria electrónica", false, 60,
     "El cliente la genera con su clave en el sitio del SII, en la opción para solicitar créditos,"
     " y te la envía desde ahí mismo.",
     "Compruébala en el verificador de carpetas del sitio del SII.",
     "Las ventas de los últimos 12 meses en sus declaraciones de IVA (formulario 29):"
     " que sean parejas, que no falten meses y que alcancen de sobra para pagarte."},
    {"vigencia", "Certificado de vigencia", true, 60,
     "En el Registro de Empresas y Sociedades, si se creó con «Tu Empresa en un Día»;"
     " si no, en el Conservador donde está inscrita en el Registro de Comercio.",
     "Ingresa el código del certificado en el sitio de quien lo emitió.",
     "Que la empresa siga vigente y que su razón social sea la de esta ficha. El RUT no siempre aparece."},
    {"anotaciones", "Certificado de anotaciones", true, 60,
     "Se pide en el mismo registro que el de vigencia."
     " En el Conservador es la copia de la inscripción con sus anotaciones marginales.",
     "Ingresa el código del certificado en el sitio de quien lo emitió.",
     "Cambios recientes de socios, de administración o de capital, y si hay una disolución anotada."},
    {"poderes", "Poderes del representante legal", true, 180,
     "Pídele al cliente la escritura o el estatuto actualizado donde aparecen los poderes,"
     " y la cédula de identidad de quien firma.",
     "Revisa en el certificado de anotaciones, o en la notaría donde se firmó la escritura,"
     " que el poder no esté revocado.",
     "Que quien firma pueda comprar a crédito o firmar pagarés por la empresa,"
     " y si puede hacerlo solo o necesita otra firma."},
    {"informe_comercial", "Informe comercial", false, 30,
     "Lo vende una empresa de informes comerciales; pídelo con autorización del cliente."
     " También puede sacarlo él y mandártelo.",
     "Si te lo pasa el cliente, comprueba el código y la fecha en el sitio de quien lo emitió.",
     "Deudas impagas, cheques o pagarés protestados, y si debe mucho para lo que gana o vende."},
    {"otro", "Otro respaldo", false, 0,
     "Lo que acuerden entre ustedes: pagaré, cheque en garantía, aval, contrato u orden de compra firmada.",
     "Revisa que lo haya firmado quien corresponde y guarda el original.",
     "El monto, la fecha de pago, y el nombre, el RUT y la firma de quien se obliga a pagar."},
};

const PageTable credit_doc_kinds_for_page("CREDIT_DOC_KINDS", [] { return credit_doc_kinds; });

}  // namespace orvane
