import { Package } from "lucide-react";
import type { Area } from "../../core/area";
import { onDemand } from "../../core/on-demand";

export default {
  menu: [
    {
      id: "productos",
      label: "Productos y servicios",
      icon: Package,
      path: "/productos",
      right: "productos.ver",
      text: "Qué vendes, a qué precio y cuánto ganas.",
      words: "precios lista catalogo",
    },
  ],
  pages: { "/productos": onDemand(() => import("./products")) },
  actions: [
    {
      title: "Nuevo producto o servicio",
      words: "nuevo producto servicio agregar",
      path: "/productos?nuevo=1",
      right: "productos.editar",
    },
  ],
} satisfies Area;
