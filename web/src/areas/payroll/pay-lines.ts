// What the payslip and the severance share.
import { mulDiv, sumOf } from "../../base";
import type { DeductionItem, Note, PayLine } from "../../base/api";

export const payLine = (
  key: string,
  label: string,
  amount: number,
  lre: number | null,
  detail: string | null = null,
): PayLine => ({ key, label, amount, lre, detail });

export const totalOf = (lines: readonly PayLine[]) => sumOf(lines, line => line.amount);

/** Null unless both are known. */
export const ufInPesos = (amount_uf_e4: number, uf_e2: number) =>
  amount_uf_e4 > 0 && uf_e2 > 0 ? mulDiv(amount_uf_e4, uf_e2, 1_000_000) : null;

export const deductionLines = (deductions: readonly DeductionItem[]) =>
  deductions.filter(item => item.amount !== 0).map(item => payLine("descuento", item.label, item.amount, item.lre));

/** A new result, headed by the notes that only the program knows: those that calculating its input doesn't give. */
export function withOwnNotes<Result extends { notes: Note[]; complete: boolean }>(
  result: Result,
  answered: Result,
  calculated: Result,
): Result {
  const own = answered.notes.filter(note => !calculated.notes.some(({ text }) => text === note.text));
  return {
    ...result,
    notes: [...own, ...result.notes],
    complete: result.complete && own.every(note => note.severity !== "falta"),
  };
}
