import { Receipt } from "lucide-react";
import type { Area } from "../../core/area";
import { onDemand } from "../../core/on-demand";
import { redirect } from "../../core/router";

export default {
  menu: [
    {
      id: "gastos",
      label: "Gastos",
      icon: Receipt,
      path: "/gastos",
      right: "dinero.ver",
      text: "Anota lo que gastas y mira cuánto necesitas vender.",
      children: [
        { label: "Registro de gastos", path: "/gastos?tab=registro", words: "lista boletas" },
        { label: "Categorías y presupuesto", path: "/gastos?tab=categorias" },
        { label: "Gastos fijos", path: "/gastos?tab=fijos", words: "arriendo luz internet mensuales recurrentes" },
        { label: "¿Cuánto necesito vender?", path: "/gastos?tab=equilibrio", words: "punto de equilibrio meta" },
      ],
    },
  ],
  pages: {
    // The address by which payables and account movements name an expense.
    "/dinero/gasto/:uid": redirect(({ uid }) => `/gastos/gasto/${uid}`),
    "/gastos": onDemand(() => import("./expenses")),
    "/gastos/gasto/:uid": onDemand(() => import("./expense")),
  },
  actions: [
    {
      title: "Registrar gasto",
      words: "nuevo gasto anotar bencina comida arriendo",
      path: "/gastos?tab=registro&nuevo=1",
      right: "dinero.registrar",
    },
  ],
} satisfies Area;
