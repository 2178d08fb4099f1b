import { HandCoins } from "lucide-react";
import type { Area } from "../../core/area";
import { onDemand } from "../../core/on-demand";

export default {
  menu: [
    {
      id: "remuneraciones",
      label: "Remuneraciones",
      icon: HandCoins,
      path: "/remuneraciones",
      profiles: ["negocio", "empresa"],
      right: "remuneraciones.ver",
      text:
        "Liquidación del sueldo empresarial y de los trabajadores, con cotizaciones, " +
        "impuesto único al F29 e impresión con tu logo.",
      words: "sueldos nomina trabajadores",
      children: [
        {
          label: "Liquidaciones del mes",
          path: "/remuneraciones?tab=liquidaciones",
          words: "liquidacion sueldos pagar nomina",
        },
        {
          label: "Previred y libro",
          path: "/remuneraciones?tab=previred",
          words: "cotizaciones imposiciones leyes sociales afp salud lre libro de remuneraciones",
        },
        { label: "Personas", path: "/remuneraciones?tab=personas", words: "trabajadores empleados contrato finiquito" },
        { label: "Indicadores del mes", path: "/remuneraciones?tab=indicadores", words: "utm uf sueldo minimo topes" },
      ],
    },
  ],
  pages: {
    "/remuneraciones": onDemand(() => import("./payroll")),
    "/remuneraciones/liquidacion/:id": onDemand(() => import("./payslip-page")),
    "/remuneraciones/finiquito/:id": onDemand(() => import("./severance-page")),
  },
} satisfies Area;
