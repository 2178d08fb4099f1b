import { Users } from "lucide-react";
import type { Area } from "../../core/area";
import { onDemand } from "../../core/on-demand";
import { redirect } from "../../core/router";

export default {
  menu: [
    {
      id: "clientes",
      label: "Clientes",
      icon: Users,
      path: "/clientes",
      right: "clientes.ver",
      text: "Quiénes te compran y cuánto te deben.",
    },
  ],
  pages: {
    "/clientes": onDemand(() => import("./list")),
    "/clientes/:uid": redirect(({ uid }) => `/clientes?ver=${uid}`),
  },
  actions: [
    { title: "Nuevo cliente", words: "nuevo cliente agregar", path: "/clientes?nuevo=1", right: "clientes.editar" },
  ],
} satisfies Area;
