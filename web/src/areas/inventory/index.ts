import { Boxes } from "lucide-react";
import type { Area } from "../../app/area";
import { onDemand } from "../../app/on-demand";

export const inventory: Area = {
  menu: [
    {
      id: "inventario",
      label: "Inventario",
      icon: Boxes,
      path: "/inventario",
      right: "inventario.ver",
      text: "Cuánto tienes, dónde está y cuándo se te acaba.",
      children: {
        "Por despachar": "/inventario?tab=despachar",
        Movimientos: "/inventario?tab=movimientos",
        Bodegas: "/inventario?tab=bodegas",
      },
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
    { title: "Agregar stock", words: "agregar stock ingreso mercaderia llego", path: "/inventario/ingreso" },
    {
      title: "Realizar inventario",
      words: "realizar inventario conteo contar ajuste merma",
      path: "/inventario/ajuste",
    },
    { title: "Transferir entre bodegas", words: "transferir bodegas mover stock", path: "/inventario/transferencia" },
  ],
};
