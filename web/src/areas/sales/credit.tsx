import { formatMoney } from "../../base";
import type { CustomerCredit } from "../../base/api";
import { call } from "../../core/backend";
import { useLoad } from "../../ui";

/** What speaks against selling this amount on credit. It only warns: the owner decides. */
export function creditWarningText(
  credit: Pick<CustomerCredit, "enabled" | "overdue_minor" | "limit_minor" | "debt_minor"> | null,
  amount: number,
) {
  if (!credit) return null;
  if (!credit.enabled)
    return "Este cliente no tiene crédito habilitado. Puedes venderle igual; si es habitual, habilítalo en su ficha.";
  const debt = credit.debt_minor + amount;
  const parts = [
    credit.overdue_minor > 0 && `tiene ${formatMoney(credit.overdue_minor)} vencidos`,
    credit.limit_minor !== null &&
      debt > credit.limit_minor &&
      `con esta venta su deuda llega a ${formatMoney(debt)} y su cupo es ${formatMoney(credit.limit_minor)}`,
  ].filter(Boolean);
  return parts.length > 0 ? `Ojo: ${parts.join(" y ")}. Puedes seguir; es tu decisión.` : null;
}

/** The warning for a sale that is `active`ly on credit. Without the customer's credit it stays silent. */
export function useCreditWarning(customerUid: string | null, amount: number, active: boolean) {
  const uid = active ? customerUid : null;
  const { data, answered } = useLoad(async () => (uid ? call("customer_credit", { uid }) : null), [uid]);
  return data && answered ? creditWarningText(data, amount) : null;
}
