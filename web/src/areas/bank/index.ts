import type { Area } from "../../core/area";
import { call } from "../../core/backend";
import { onDemand } from "../../core/on-demand";

async function readFirstBank() {
  const bank = (await call("money_accounts")).find(account => account.kind === "banco");
  if (bank) await call("bank_reconciliation", { accountUid: bank.uid, shown: { most: 1 } });
}

export default {
  ahead: { right: "dinero.ver", read: readFirstBank },
  screens: {
    dinero: {
      tabs: [
        {
          value: "conciliacion",
          order: 30,
          label: "Conciliación bancaria",
          words: "conciliar cartola banco cuadrar",
          Content: onDemand(() => import("./reconciliation")),
        },
      ],
    },
  },
} satisfies Area;
