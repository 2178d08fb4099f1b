import { Bell, ChartColumn, House } from "lucide-react";
import type { Area } from "../../core/area";
import { onDemand } from "../../core/on-demand";
import { AlertsBell } from "./alerts";
import { OwnerDashboard } from "./home";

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
      words: "informes estadisticas",
    },
  ],
  // Every start shows the home page, so it comes with the frame.
  pages: { "/inicio": OwnerDashboard, "/analisis": onDemand(() => import("./analysis")) },
  settings: [
    {
      id: "alertas",
      label: "Alertas",
      icon: Bell,
      words: "avisos notificaciones",
      Page: onDemand(() => import("./alert-settings")),
    },
  ],
  TopBarItem: AlertsBell,
} satisfies Area;
