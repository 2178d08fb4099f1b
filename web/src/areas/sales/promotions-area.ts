import { TicketPercent } from "lucide-react";
import type { Area } from "../../app/area";
import { onDemand } from "../../app/on-demand";

export const promotions: Area = {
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
  pages: { "/promociones": onDemand(() => import("./promotions-page")) },
  actions: [{ title: "Nueva promoción", words: "descuento oferta pack lleva paga", path: "/promociones?nueva=1" }],
};
