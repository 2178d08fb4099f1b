import { type ReactNode, useRef } from "react";
import { lineAmounts, type PricedLine } from "../../base";
import { useQuestion } from "../../ui";

interface FreeLineTexts {
  /** "¿Vender a $0?" */
  title: string;
  /** The header of the column that was passed over. */
  price: string;
  /** When it is right, if that is not plain. */
  meant?: ReactNode;
}

/** Services, gifts and samples may be free; what was never priced may not. */
export function useFreeLines({ title, price, meant }: FreeLineTexts) {
  const { ask, dialog } = useQuestion();
  const allowed = useRef("");

  /** Asks once if any of the lines is free, and throws what to mend if that was a slip. */
  async function allow(lines: readonly (PricedLine & { description: string })[]) {
    const free = lines.filter(line => line.qty_milli > 0 && lineAmounts(line).net === 0);
    const first = free[0];
    const names = free.map(line => line.description).join(", ");
    if (!first || names === allowed.current) return;
    const text = (
      <>
        <p>
          Quedan a $0: <strong>{names}</strong>.
        </p>
        {meant && <p className="muted">{meant}</p>}
      </>
    );
    if (await ask({ title, action: "Guardar a $0", text })) {
      allowed.current = names;
      return;
    }
    const field = first.unit_price_minor === 0 ? price : "Desc. %";
    throw new Error(`Escribe “${field}” en la línea ${lines.indexOf(first) + 1} (${first.description}).`);
  }

  return { allow, dialog };
}
