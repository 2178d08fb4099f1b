import { formatMoney, groupBy, sumOf } from "../../base";
import type { PurchaseDetail } from "../../base/api";
import { useQuestion } from "../../ui";
import { paidFor } from "./badges";

/** Where this much of the money would be again: the last payments give it back first. */
function backTo({ payments }: PurchaseDetail, back: number) {
  const parts = [...payments].reverse().map(({ account, amount_minor }) => {
    const part = Math.min(amount_minor, back);
    back -= part;
    return { account, part };
  });
  return [...groupBy(parts, one => one.account)]
    .map(([account, some]) => ({ account, sum: sumOf(some, one => one.part) }))
    .filter(({ sum }) => sum > 0)
    .map(({ account, sum }) => `${formatMoney(sum)} a ${account}`)
    .join(" y ");
}

/** When a corrected purchase comes to less than was paid for it, only the user knows what really left his accounts. */
export function useReallyPaid() {
  const { ask, dialog } = useQuestion();
  async function reallyPaid(voided: PurchaseDetail, total: number) {
    const paid = paidFor(voided);
    if (paid <= total) return paid;
    const [right, whole] = [formatMoney(total), formatMoney(paid)];
    const clicked = await ask({
      title: "¿Cuánto pagaste de verdad?",
      action: `Pagué ${right}`,
      further: `Pagué ${whole}`,
      text: (
        <>
          <p>
            Por {voided.number} anotaste {whole} pagados, y corregida la compra es de <strong>{right}</strong>.
          </p>
          <ul>
            <li>
              Si pagaste <strong>{right}</strong>, el pago también estaba mal anotado: vuelven{" "}
              {backTo(voided, paid - total)}.
            </li>
            <li>
              Si pagaste <strong>{whole}</strong>, tus cuentas quedan como están, y el proveedor te debe{" "}
              {formatMoney(paid - total)}.
            </li>
          </ul>
        </>
      ),
    });
    if (!clicked) throw new Error(`Di cuánto pagaste de verdad por ${voided.number}.`);
    return clicked === `Pagué ${right}` ? total : paid;
  }
  return { reallyPaid, dialog };
}
