import { FolderLock } from "lucide-react";
import type { Area } from "../../app/area";
import { onDemand } from "../../app/on-demand";

export const documents: Area = {
  menu: [
    {
      id: "documentos",
      label: "Documentos",
      icon: FolderLock,
      path: "/documentos",
      right: "documentos.ver",
      text: "Facturas, contratos y fotos, guardados cifrados.",
    },
  ],
  pages: { "/documentos": onDemand(() => import("./list")) },
};
