import { addNote, sumOf } from "../../base";
import type { Note } from "../../base/api";

// What both tax forms are made of.

/** Pesos under the codes of a form's boxes. */
export type Codes = Record<number, number>;

/** Of anything typed into a form or read from a register. */
export const MOST_PESOS = 1e12;

/** Amounts as they are typed and stored, under the text of their code: "+48" is 48. */
export const byCode = (typed: Record<string, number>): Codes =>
  Object.fromEntries(
    Object.entries(typed).flatMap(([key, amount]) => (/^\+?\d+$/.test(key) ? [[Number(key), amount]] : [])),
  );

/** The same amounts with one of them changed, or without it when its field was cleared. */
export function withAmount(typed: Record<string, number>, key: string | number, amount: number | null) {
  const { [key]: _, ...others } = typed;
  return amount === null ? others : { ...others, [key]: amount };
}

/** A form while it is being filled: a box that nothing was put in reads 0. */
export class Sheet {
  codes: Codes = {};
  notes: Note[] = [];
  complete = true;

  at = (...codes: number[]) => sumOf(codes, code => this.codes[code] ?? 0);

  add(code: number, amount: number) {
    this.codes[code] = this.at(code) + amount;
  }

  setUnlessZero(amounts: Codes) {
    for (const [code, amount] of Object.entries(amounts)) if (amount !== 0) this.codes[Number(code)] = amount;
  }

  note(severity: Note["severity"], code: number | null, text: string) {
    addNote(this, severity, text, code);
  }
}
