import { Bell, ChartColumn, House } from "lucide-react";
import type { Area } from "../../core/area";
import { onDemand } from "../../core/on-demand";
import { AlertsBell } from "./alerts";

export default {
  menu: [
    { id: "inicio", label: "Inicio", icon: House, path: "/inicio" },
    {
      id: "analisis",
      label: "Análisis y reportes",
      icon: ChartColumn,
      path: "/analisis",
      profiles: ["negocio", "empresa"],
      right: "reportes.ver",
      text: "Productos estrella y detenidos, clientes en riesgo y reportes exportables.",
    },
  ],
  pages: { "/inicio": onDemand(() => import("./home")), "/analisis": onDemand(() => import("./analysis")) },
  settings: [{ id: "alertas", label: "Alertas", icon: Bell, Page: onDemand(() => import("./alert-settings")) }],
  TopBarItem: AlertsBell,
} satisfies Area;
