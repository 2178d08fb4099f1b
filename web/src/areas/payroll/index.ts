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
    },
  ],
  pages: {
    "/remuneraciones": onDemand(() => import("./payroll")),
    "/remuneraciones/liquidacion/:id": onDemand(() => import("./payslip-page")),
    "/remuneraciones/finiquito/:id": onDemand(() => import("./severance-page")),
  },
} satisfies Area;
