import { TicketPercent } from "lucide-react";
import type { Area } from "../../core/area";
import { onDemand } from "../../core/on-demand";

export default {
  menu: [
    {
      id: "promociones",
      label: "Descuentos y promociones",
      icon: TicketPercent,
      path: "/promociones",
      right: "productos.ver",
      text: "Packs, descuentos por cantidad y precios para tus clientes.",
    },
  ],
  pages: { "/promociones": onDemand(() => import("./list")) },
  actions: [
    {
      title: "Nueva promoción",
      words: "descuento oferta pack lleva paga",
      path: "/promociones?nueva=1",
      right: "productos.editar",
    },
  ],
} satisfies Area;
