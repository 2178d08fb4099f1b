import { Truck } from "lucide-react";
import type { Area } from "../../core/area";
import { onDemand } from "../../core/on-demand";

export default {
  menu: [
    {
      id: "envios",
      label: "Envíos",
      icon: Truck,
      path: "/envios",
      right: "ventas.ver",
      text: "Qué enviaste, a quién y en qué va.",
    },
  ],
  pages: { "/envios": onDemand(() => import("./list")) },
  actions: [
    {
      title: "Nuevo envío",
      words: "despacho enviar agencia seguimiento",
      path: "/envios?nuevo=1",
      right: "ventas.crear",
    },
  ],
} satisfies Area;
