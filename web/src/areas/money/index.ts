import { Wallet } from "lucide-react";
import type { Area } from "../../core/area";
import { onDemand } from "../../core/on-demand";

export default {
  menu: [
    {
      id: "dinero",
      label: "Dinero",
      icon: Wallet,
      path: "/dinero",
      right: "dinero.ver",
      text: "Cuánto hay en tu caja, tu banco y tus billeteras.",
    },
  ],
  pages: { "/dinero": onDemand(() => import("./money")) },
  actions: [
    {
      title: "Nueva cuenta de dinero",
      words: "caja banco billetera",
      path: "/dinero?tab=cuentas&nueva=1",
      right: "dinero.registrar",
    },
    {
      title: "Traspasar entre cuentas",
      words: "deposito depositar mover dinero",
      path: "/dinero?tab=cuentas&traspaso=1",
      right: "dinero.registrar",
    },
  ],
  screens: {
    dinero: {
      tabs: [
        {
          value: "cuentas",
          order: 20,
          label: "Cuentas",
          Content: onDemand(() => import("./accounts-tab")),
          Actions: onDemand(() => import("./transfer-button")),
        },
      ],
    },
  },
} satisfies Area;
