import { Wallet } from "lucide-react";
import type { Area } from "../../core/area";
import { call } from "../../core/backend";
import { onDemand } from "../../core/on-demand";

const buttons = () => import("./write-button");
const openItems = () => import("./open-items");

export default {
  menu: [
    {
      id: "dinero",
      label: "Dinero",
      icon: Wallet,
      path: "/dinero",
      right: "dinero.ver",
      text: "Cuánto hay, cuánto te deben, cuánto debes y cómo viene la caja.",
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
          value: "resumen",
          order: 10,
          label: "Resumen",
          words: "saldo disponible plata",
          Content: onDemand(() => import("./summary-tab")),
        },
        {
          value: "cuentas",
          order: 20,
          label: "Cuentas",
          words: "caja banco efectivo saldo traspasos",
          Content: onDemand(() => import("./accounts-tab")),
          Actions: onDemand(async () => ({ default: (await buttons()).TransferButton })),
        },
        {
          value: "por_cobrar",
          order: 40,
          label: { term: "por_cobrar" },
          words: "por cobrar clientes deudores morosos cobranza",
          Content: onDemand(async () => ({ default: (await openItems()).Receivables })),
        },
        {
          value: "por_pagar",
          order: 50,
          label: { term: "por_pagar" },
          words: "por pagar proveedores deudas facturas",
          Content: onDemand(async () => ({ default: (await openItems()).Payables })),
        },
        {
          value: "calendario",
          order: 60,
          label: "Calendario",
          words: "vencimientos pagos cobros",
          Content: onDemand(() => import("./calendar-tab")),
        },
        {
          value: "recurrentes",
          order: 70,
          label: "Recurrentes",
          words: "arriendo suscripciones pagos fijos mensuales",
          Content: onDemand(() => import("./recurring")),
          Actions: onDemand(async () => ({ default: (await buttons()).NewRecurringButton })),
        },
      ],
      async counts() {
        const { receivables, payables } = await call("money_overview");
        return { por_cobrar: receivables.length, por_pagar: payables.length };
      },
    },
  },
} satisfies Area;
