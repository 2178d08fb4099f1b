import { ShoppingCart } from "lucide-react";
import type { Area } from "../../core/area";
import { onDemand } from "../../core/on-demand";
import { redirect } from "../../core/router";

const OrderEditor = onDemand(() => import("./order-editor"));

export default {
  menu: [
    {
      id: "comprar",
      label: "Comprar",
      icon: ShoppingCart,
      path: "/compras",
      right: "compras.ver",
      profiles: ["negocio", "empresa"],
      text: "Pide a tus proveedores, recibe la mercadería y paga sus facturas.",
      children: [
        { label: "Órdenes de compra", path: "/compras?tab=ordenes", words: "oc pedidos" },
        { label: "Documentos de compra", path: "/compras?tab=documentos", words: "facturas boletas proveedor" },
        { label: "Por pagar", path: "/compras?tab=por_pagar", words: "deudas facturas proveedores" },
        { label: "Proveedores", path: "/compras?tab=proveedores", right: "proveedores.ver" },
      ],
    },
  ],
  pages: {
    "/compras": onDemand(() => import("./list")),
    "/compras/oc/nueva": OrderEditor,
    "/compras/oc/:uid": onDemand(() => import("./order")),
    "/compras/oc/:uid/editar": OrderEditor,
    "/compras/doc/nueva": onDemand(() => import("./document-editor")),
    "/compras/doc/:uid": onDemand(() => import("./document")),
    "/proveedores": redirect(() => "/compras?tab=proveedores"),
    "/proveedores/:uid": redirect(({ uid }) => `/compras?tab=proveedores&ver=${uid}`),
  },
  actions: [
    {
      title: "Nueva orden de compra",
      words: "orden de compra oc pedir proveedor comprar",
      path: "/compras/oc/nueva",
      right: "compras.crear",
    },
    {
      title: "Registrar factura de proveedor",
      words: "factura proveedor documento compra registrar boleta",
      path: "/compras/doc/nueva",
      right: "compras.crear",
    },
    {
      title: "Nuevo proveedor",
      words: "nuevo proveedor agregar",
      path: "/compras?tab=proveedores&nuevo_proveedor=1",
      right: "proveedores.editar",
    },
  ],
} satisfies Area;
