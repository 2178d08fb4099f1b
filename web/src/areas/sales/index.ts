import { ShoppingBag } from "lucide-react";
import type { Area } from "../../core/area";
import { call } from "../../core/backend";
import { onDemand } from "../../core/on-demand";
import { redirect } from "../../core/router";

const Editor = onDemand(() => import("./editor"));

export default {
  menu: [
    {
      id: "vender",
      label: "Vender",
      icon: ShoppingBag,
      path: "/ventas",
      right: "ventas.ver",
      text: "Cotiza, vende y cobra; el stock y la ganancia se calculan solos.",
      children: [
        { label: "Ventas", path: "/ventas", words: "facturas boletas" },
        { label: "Cotizaciones", path: "/ventas?tab=cotizaciones", words: "presupuestos" },
        { label: "Por cobrar", path: "/ventas?tab=por_cobrar", words: "deudas clientes cobranza" },
        { label: "Pendientes de documentación", path: "/ventas?tab=pendientes_doc", words: "sin factura boleta" },
        { label: "Borradores", path: "/ventas?tab=borradores" },
      ],
    },
  ],
  pages: {
    "/ventas": onDemand(() => import("./list")),
    "/ventas/nueva": Editor,
    "/ventas/:uid": onDemand(() => import("./sale")),
    "/ventas/:uid/editar": Editor,
    "/cotizaciones": redirect(() => "/ventas?tab=cotizaciones"),
    "/cotizaciones/nueva": Editor,
    "/cotizaciones/:uid": onDemand(() => import("./quote")),
    "/cotizaciones/:uid/editar": Editor,
  },
  actions: [
    { title: "Nueva venta", words: "nueva venta vender boleta", path: "/ventas/nueva", right: "ventas.crear" },
    {
      title: "Nueva factura interna",
      words: "factura interna fv",
      path: "/ventas/nueva?tipo=FV",
      right: "ventas.crear",
    },
    {
      title: "Nueva cotización",
      words: "nueva cotizacion presupuesto cot",
      path: "/cotizaciones/nueva",
      right: "ventas.crear",
    },
  ],
  screens: {
    inventario: {
      tabs: [
        {
          value: "despachar",
          order: 20,
          label: "Por despachar",
          words: "entregas pendientes",
          Content: onDemand(() => import("./pending-dispatches")),
        },
      ],
      counts: async () => ({ despachar: (await call("pending_dispatches")).length }),
    },
  },
} satisfies Area;
