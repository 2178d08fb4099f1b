import { Ship } from "lucide-react";
import type { Area } from "../../core/area";
import { onDemand } from "../../core/on-demand";

const Editor = onDemand(() => import("./editor"));

export default {
  menu: [
    {
      id: "comex",
      label: "COMEX",
      icon: Ship,
      path: "/comex",
      right: "comex.ver",
      profiles: ["empresa"],
      words: "comercio exterior importar importaciones exportar aduana",
      text: "Calculadora de importación, escenarios y carpetas de importación con etapas y ETA.",
    },
  ],
  pages: {
    "/comex": onDemand(() => import("./list")),
    "/comex/importacion/nueva": Editor,
    "/comex/importacion/:uid": onDemand(() => import("./folder")),
    "/comex/importacion/:uid/editar": Editor,
  },
  actions: [
    {
      title: "Calcular costo de importación",
      words: "comex importacion calculadora landed cif fob",
      path: "/comex?tab=calculadora",
      right: "comex.ver",
    },
    {
      title: "Nueva importación",
      words: "comex importacion carpeta embarque contenedor proveedor extranjero",
      path: "/comex/importacion/nueva",
      right: "comex.editar",
    },
    {
      title: "Guía de Incoterms",
      words: "incoterms fob cif exw ddp",
      path: "/comex?tab=incoterms",
      right: "comex.ver",
    },
  ],
} satisfies Area;
