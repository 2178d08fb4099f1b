import { House, Settings } from "lucide-react";
import { lazy } from "react";
import type { Area } from "../app/area";

const SettingsPage = lazy(() => import("../app/settings"));

const frame: Area = {
  menu: [
    { id: "inicio", label: "Inicio", icon: House, path: "/inicio", text: "El resumen de tu negocio." },
    { id: "config", label: "Configuración", icon: Settings, path: "/config", text: "Elige cómo se ve ORVANE en este computador.", foot: true },
  ],
  pages: {
    "/inicio": lazy(() => import("../app/home")),
    "/config": SettingsPage,
    "/config/:section": SettingsPage,
  },
};

/** In the order of the sidebar. */
export const areas: Area[] = [frame];
