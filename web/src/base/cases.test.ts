import { expect, test } from "vitest";
import cases from "../../../tests/cases/base.json";
import { mulDiv } from "./arithmetic";
import { addDays, daysBetween, formatPesos, formatRut, groupDigits } from "./format";
import { normalizeText } from "./parse";

// The program runs through the same cases: each row holds the arguments and, last, the result.
const same: Record<keyof typeof cases, (...args: never[]) => unknown> = {
  mul_div: mulDiv,
  group_digits: groupDigits,
  format_pesos: formatPesos,
  fold: normalizeText,
  format_rut: formatRut,
  add_days: addDays,
  days_between: daysBetween,
};

for (const [name, rows] of Object.entries(cases))
  test(name, () => {
    for (const row of rows as unknown[][]) {
      const args = row.slice(0, -1) as never[];
      expect(same[name as keyof typeof cases](...args), JSON.stringify(args)).toBe(row.at(-1));
    }
  });
