import { Coins, DatabaseBackup, Hash, Store } from "lucide-react";
import type { Area } from "../../core/area";
import { onDemand } from "../../core/on-demand";

export default {
  menu: [
    {
      id: "negocio",
      label: "Mi negocio",
      icon: Store,
      path: "/config/negocio",
      right: "config.ver",
      foot: true,
      words: "empresa rut logo direccion giro",
    },
  ],
  settings: [
    { id: "negocio", label: "Mi negocio", icon: Store, right: "config.ver", Page: onDemand(() => import("./profile")) },
    {
      id: "numeracion",
      label: "Numeración",
      icon: Hash,
      words: "folios correlativo",
      right: "config.ver",
      Page: onDemand(() => import("./numbering")),
    },
    {
      id: "monedas",
      label: "Monedas",
      icon: Coins,
      words: "dolar euro uf tipo de cambio",
      Page: onDemand(() => import("./currencies")),
    },
    {
      id: "respaldos",
      label: "Respaldos",
      icon: DatabaseBackup,
      words: "copia de seguridad restaurar",
      Page: onDemand(() => import("./backups")),
    },
  ],
} satisfies Area;
