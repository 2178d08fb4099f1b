import { Palette, Settings } from "lucide-react";
import type { Area } from "../core/area";
import { onDemand } from "../core/on-demand";

const SettingsPage = onDemand(() => import("./settings"));

/** The frame's own pages. */
export const frameArea: Area = {
  menu: [{ id: "config", label: "Configuración", icon: Settings, path: "/config/respaldos", foot: true }],
  pages: { "/config": SettingsPage, "/config/:section": SettingsPage },
  settings: [
    {
      id: "apariencia",
      label: "Apariencia",
      icon: Palette,
      words: "tema oscuro color densidad",
      Page: onDemand(() => import("./appearance")),
    },
  ],
};
