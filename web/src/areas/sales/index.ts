import { ShoppingBag } from "lucide-react";
import type { Area } from "../../app/area";
import { onDemand } from "../../app/on-demand";

const Editor = onDemand(() => import("./editor"));

export const sales: Area = {
  menu: [
    {
      id: "vender",
      label: "Vender",
      icon: ShoppingBag,
      path: "/ventas",
      right: "ventas.ver",
      text: "Cotiza, vende y cobra; el stock y la ganancia se calculan solos.",
      children: {
        Ventas: "/ventas",
        Cotizaciones: "/ventas?tab=cotizaciones",
        "Pendientes de documentación": "/ventas?tab=pendientes_doc",
      },
    },
  ],
  pages: {
    "/ventas": onDemand(() => import("./list")),
    "/ventas/nueva": Editor,
    "/ventas/:uid": onDemand(() => import("./sale")),
    "/ventas/:uid/editar": Editor,
    "/cotizaciones": onDemand(() => import("./open-quotes")),
    "/cotizaciones/nueva": Editor,
    "/cotizaciones/:uid": onDemand(() => import("./quote")),
    "/cotizaciones/:uid/editar": Editor,
  },
  actions: [
    { title: "Nueva venta", words: "nueva venta vender boleta", path: "/ventas/nueva" },
    { title: "Nueva factura interna", words: "factura interna fv", path: "/ventas/nueva?tipo=FV" },
    { title: "Nueva cotización", words: "nueva cotizacion presupuesto cot", path: "/cotizaciones/nueva" },
  ],
};
