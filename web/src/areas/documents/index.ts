import { FolderLock } from "lucide-react";
import type { Area } from "../../core/area";
import { onDemand } from "../../core/on-demand";

export default {
  menu: [
    {
      id: "documentos",
      label: "Documentos",
      icon: FolderLock,
      path: "/documentos",
      right: "documentos.ver",
      text: "Facturas, contratos y fotos, guardados cifrados.",
      words: "archivos adjuntos escaneos",
    },
  ],
  pages: { "/documentos": onDemand(() => import("./list")) },
} satisfies Area;
