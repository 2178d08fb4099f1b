import { House, Palette, Settings } from "lucide-react";
import type { Area } from "../core/area";
import { onDemand } from "../core/on-demand";

const SettingsPage = onDemand(() => import("./settings"));

/** The frame's own pages. It stands after the areas, so one of them may bring a fuller home page. */
export const frameArea: Area = {
  menu: [
    { id: "inicio", label: "Inicio", icon: House, path: "/inicio" },
    { id: "config", label: "Configuración", icon: Settings, path: "/config/respaldos", foot: true },
  ],
  pages: { "/inicio": onDemand(() => import("./home")), "/config": SettingsPage, "/config/:section": SettingsPage },
  settings: [{ id: "apariencia", label: "Apariencia", icon: Palette, Page: onDemand(() => import("./appearance")) }],
};
