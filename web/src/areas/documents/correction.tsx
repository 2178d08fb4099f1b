import type { ReactNode } from "react";
import { useQuestion } from "../../ui";

const CORRECTED = "Sí, corregida";

/** Only the user can tell a correction that he types by hand from another document. */
export function useCorrection(document: "compra" | "venta") {
  const { ask, dialog } = useQuestion();
  async function corrects(voided: string, text: ReactNode) {
    const further = `No, es otra ${document}`;
    const clicked = await ask({ title: `¿Es la ${document} que anulaste?`, action: CORRECTED, further, text });
    if (!clicked) throw new Error(`Di si es ${voided} corregida u otra ${document}.`);
    return clicked === CORRECTED;
  }
  return { corrects, dialog };
}
