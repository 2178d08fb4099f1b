import { Boxes } from "lucide-react";
import type { Area } from "../../core/area";
import { onDemand } from "../../core/on-demand";

export default {
  menu: [
    {
      id: "inventario",
      label: "Inventario",
      icon: Boxes,
      path: "/inventario",
      right: "inventario.ver",
      text: "Cuánto tienes, dónde está y cuándo se te acaba.",
    },
  ],
  pages: {
    "/inventario": onDemand(() => import("./inventory")),
    "/inventario/producto/:uid": onDemand(() => import("./product")),
    "/inventario/ingreso": onDemand(() => import("./entry")),
    "/inventario/transferencia": onDemand(() => import("./transfer")),
    "/inventario/ajuste": onDemand(() => import("./count")),
  },
  actions: [
    {
      title: "Agregar stock",
      words: "agregar stock ingreso mercaderia llego",
      path: "/inventario/ingreso",
      right: "inventario.ajustar",
    },
    {
      title: "Realizar inventario",
      words: "realizar inventario conteo contar ajuste merma",
      path: "/inventario/ajuste",
      right: "inventario.ajustar",
    },
    {
      title: "Transferir entre bodegas",
      words: "transferir bodegas mover stock",
      path: "/inventario/transferencia",
      right: "inventario.ajustar",
    },
  ],
  screens: {
    inventario: {
      tabs: [
        {
          value: "existencias",
          order: 10,
          label: "Existencias",
          words: "stock mercaderia",
          Content: onDemand(() => import("./positions")),
        },
        {
          value: "movimientos",
          order: 30,
          label: "Movimientos",
          words: "entradas salidas kardex stock",
          Content: onDemand(() => import("./documents")),
        },
        {
          value: "bodegas",
          order: 40,
          label: "Bodegas",
          words: "stock sucursal",
          Content: onDemand(() => import("./warehouses")),
        },
      ],
    },
  },
} satisfies Area;
