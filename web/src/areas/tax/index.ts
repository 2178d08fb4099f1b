import { Landmark } from "lucide-react";
import type { Area } from "../../core/area";
import { onDemand } from "../../core/on-demand";

export default {
  menu: [
    {
      id: "contabilidad",
      label: "Impuestos",
      icon: Landmark,
      path: "/contabilidad",
      profiles: ["negocio", "empresa"],
      right: "contabilidad.ver",
      text: "Tu F29 de cada mes y tu renta anual, listos para copiar.",
      children: [
        { label: "Formulario 29", path: "/contabilidad?tab=f29", words: "f29 iva ppm declaracion mensual sii" },
        { label: "Compras y ventas del mes", path: "/contabilidad?tab=registro", words: "rcv registro libro iva sii" },
        { label: "Renta anual (F22)", path: "/contabilidad?tab=f22", words: "formulario 22 declaracion sii" },
        { label: "Resumen y libros", path: "/contabilidad?tab=contabilidad", words: "contabilidad libros contables" },
        {
          label: "Asientos",
          path: "/contabilidad?tab=contabilidad&seccion=asientos",
          words: "contabilidad asiento manual comprobante",
        },
        {
          label: "Cierre de meses",
          path: "/contabilidad?tab=contabilidad&seccion=cierre",
          words: "contabilidad cerrar reabrir mes periodo",
        },
        {
          label: "Plan de cuentas",
          path: "/contabilidad?tab=contabilidad&seccion=plan",
          words: "contabilidad cuenta contable",
        },
        {
          label: "Configuración tributaria",
          path: "/contabilidad?tab=configuracion",
          words: "regimen tasa ppm impuestos",
        },
      ],
    },
  ],
  pages: { "/contabilidad": onDemand(() => import("./tax")) },
} satisfies Area;
