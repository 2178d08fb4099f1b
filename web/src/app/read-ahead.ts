import { addMonths, currentMonth } from "../base";
import type { Right } from "../base/api";
import { backend, call, SCREEN_FIRST_MS } from "../core/backend";

const none = { from: 0, count: 1 };

/** The questions that read most of the file. */
const READS: [Right, () => Promise<unknown>][] = [
  ["inventario.ver", () => call("inventory_overview", { stretch: none })],
  ["reportes.ver", () => call("product_insights", { windowDays: 30, stretch: none })],
  ["dinero.ver", readBank],
  ["contabilidad.ver", () => call("f22", { year: Number(addMonths(currentMonth(), -4).slice(0, 4)) })],
];

async function readBank() {
  const bank = (await call("money_accounts")).find(account => account.kind === "banco");
  if (bank) await call("bank_reconciliation", { accountUid: bank.uid, shown: { most: 1 } });
}

/** Asks them while nobody waits: what was read once is decrypted, so that their pages open as fast the first time. */
export function readAhead(can: (right: Right) => boolean) {
  const reads = backend.kind === "desktop" ? READS.filter(([right]) => can(right)) : [];
  let timer = 0;
  const next = () => {
    const read = reads.shift();
    if (read) timer = window.setTimeout(() => read[1]().then(next, next), SCREEN_FIRST_MS);
  };
  next();
  return () => {
    reads.length = 0;
    clearTimeout(timer);
  };
}
