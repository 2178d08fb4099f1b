import { Wallet } from "lucide-react";
import type { Area } from "../../app/area";
import { onDemand } from "../../app/on-demand";

export const money: Area = {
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
    { title: "Nueva cuenta de dinero", words: "caja banco billetera", path: "/dinero?tab=cuentas&nueva=1" },
    {
      title: "Traspasar entre cuentas",
      words: "deposito depositar mover dinero",
      path: "/dinero?tab=cuentas&traspaso=1",
    },
  ],
};
