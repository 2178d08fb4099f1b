import { House, Settings, Store } from "lucide-react";
import type { Area } from "../app/area";
import { onDemand } from "../app/on-demand";
import { catalog } from "./catalog";
import { customers } from "./customers";
import { documents } from "./documents";
import { inventory } from "./inventory";
import { money } from "./money";
import { purchases } from "./purchases";
import { sales } from "./sales";
import { promotions } from "./sales/promotions-area";
import { shipments } from "./sales/shipments-area";

const home = import("../app/home"); // the first page: it comes while the business opens
const SettingsPage = onDemand(() => import("../app/settings"));

const start: Area = {
  menu: [
    { id: "inicio", label: "Inicio", icon: House, path: "/inicio" },
    { id: "negocio", label: "Mi negocio", icon: Store, path: "/config/negocio", right: "config.ver", foot: true },
  ],
  pages: { "/inicio": onDemand(() => home) },
};

const settings: Area = {
  menu: [{ id: "config", label: "Configuración", icon: Settings, path: "/config/respaldos", foot: true }],
  pages: { "/config": SettingsPage, "/config/:section": SettingsPage },
};

/** In the order of the sidebar. */
export const areas: Area[] = [
  start,
  sales,
  customers,
  catalog,
  promotions,
  purchases,
  inventory,
  shipments,
  money,
  documents,
  settings,
];
