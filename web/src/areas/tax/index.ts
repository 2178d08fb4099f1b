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
    },
  ],
  pages: { "/contabilidad": onDemand(() => import("./tax")) },
} satisfies Area;
