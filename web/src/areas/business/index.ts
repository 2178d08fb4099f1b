import { Coins, DatabaseBackup, Hash, Store } from "lucide-react";
import type { Area } from "../../core/area";
import { onDemand } from "../../core/on-demand";

export default {
  menu: [{ id: "negocio", label: "Mi negocio", icon: Store, path: "/config/negocio", right: "config.ver", foot: true }],
  settings: [
    { id: "negocio", label: "Mi negocio", icon: Store, right: "config.ver", Page: onDemand(() => import("./profile")) },
    {
      id: "numeracion",
      label: "Numeración",
      icon: Hash,
      right: "config.ver",
      Page: onDemand(() => import("./numbering")),
    },
    { id: "monedas", label: "Monedas", icon: Coins, Page: onDemand(() => import("./currencies")) },
    { id: "respaldos", label: "Respaldos", icon: DatabaseBackup, Page: onDemand(() => import("./backups")) },
  ],
} satisfies Area;
