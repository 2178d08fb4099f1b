import { Truck } from "lucide-react";
import type { Area } from "../../app/area";
import { onDemand } from "../../app/on-demand";

export const shipments: Area = {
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
  pages: { "/envios": onDemand(() => import("./shipments")) },
  actions: [{ title: "Nuevo envío", words: "despacho enviar agencia seguimiento", path: "/envios?nuevo=1" }],
};
