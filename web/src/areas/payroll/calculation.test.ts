import { expect, test } from "vitest";
import payslips from "../../../../tests/cases/payslip.json";
import severances from "../../../../tests/cases/severance.json";
import type { Note, PayLine } from "../../base/api";
import { drawnCases } from "../../base/drawn-cases";
import { calculatePayslip } from "./payslip";
import { calculateSeverance } from "./severance";

interface Case {
  name: string;
  input: object;
  lines?: object;
  result?: object;
  notes?: string[];
}

const isRecord = (value: unknown): value is Record<string, unknown> => value instanceof Object && !Array.isArray(value);

function changed(value: unknown, changes: unknown): unknown {
  if (!isRecord(value) || !isRecord(changes)) return changes;
  return { ...value, ...Object.fromEntries(Object.keys(changes).map(key => [key, changed(value[key], changes[key])])) };
}

function agree<Input, Result extends { notes: Note[] }>(
  name: string,
  file: { plain: object; cases: Case[] },
  calculate: (input: Input) => Result,
) {
  test(`${name}: the cases worked by hand`, () => {
    for (const one of file.cases) {
      const result = calculate(changed(file.plain, one.input) as Input);
      const lines = Object.values(result).filter(Array.isArray).flat() as PayLine[];
      for (const [key, expected] of Object.entries(one.lines ?? {})) {
        const line = lines.find(line => line.key === key);
        expect(line ? [line.amount, line.detail] : null, `${one.name}: ${key}`).toEqual(expected);
      }
      expect(result, one.name).toMatchObject(one.result ?? {});
      if (one.notes)
        expect(
          result.notes.map(note => `${note.severity}: ${note.text}`),
          one.name,
        ).toEqual(one.notes);
    }
  });

  test(`${name}: figures, details and notes equal the program's`, async () => {
    for (const { input, result } of await drawnCases<Input, Result>(name))
      expect(calculate(input), JSON.stringify(input)).toEqual(result);
  });
}

agree("payslip", payslips, calculatePayslip);
agree("severance", severances, calculateSeverance);
