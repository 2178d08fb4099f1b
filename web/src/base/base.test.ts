import { expect, test } from "vitest";
import lines from "../../../tests/cases/lines.json";
import * as base from ".";

type Case = readonly [...args: unknown[], result: unknown];
function table(name: string, work: (...args: never[]) => unknown, cases: readonly Case[]) {
  test.each(cases.map(values => [values.slice(0, -1), values.at(-1)]))(`${name}(%j) = %j`, (args, result) => {
    expect(work(...(args as never[]))).toBe(result);
  });
}

// What the program calculates too; it runs the same cases.
test.each(lines)("documentTotals: $why", ({ rate_ppm, lines, totals }) => {
  const typed = lines.map(({ unit_minor, ...line }) => ({ ...line, unit_price_minor: unit_minor }));
  expect(base.documentTotals(typed, rate_ppm)).toEqual(totals);
  for (const line of typed)
    expect(base.lineAmounts(line)).toMatchObject({ net: line.net_minor, discount: line.discount_minor });
});

table("mulDiv rounds halves away from zero", (tenths: number) => base.mulDiv(tenths, 1, 10), [
  [25, 3],
  [-25, -3],
  [24, 2],
  [-4, 0],
]);

table("formatMoney", base.formatMoney, [
  [3e22, "Fuera de rango"],
  [1234567, "$1.234.567"],
  [-1500, "−$1.500"],
  [0, "$0"],
  [150050, "USD", "US$1.500,50"],
  [-5, "USD", "−US$0,05"],
]);
table("formatMoneyShort", base.formatMoneyShort, [
  [2_500_000, "$\u00a02,5\u00a0M"],
  [12_345, "$\u00a012\u00a0mil"],
  [9_999, "$9.999"],
  [-9_999, "−$9.999"],
  [10_000, "$\u00a010\u00a0mil"],
  [1_000_000, "$\u00a01\u00a0M"],
  [3_450_000_000, "$\u00a03,5\u00a0mil\u00a0M"],
  [-2_000_000, "−$\u00a02\u00a0M"],
]);
table("formatQty", base.formatQty, [
  [2500, "2,5"],
  [1, "0,001"],
  [-1500, "−1,5"],
  [1_234_567_000, "1.234.567"],
]);
table("formatRate", base.formatRate, [
  [950_250_000, "$ 950,25"],
  [941_000_000, "$ 941,00"],
  [1_234_567_891, "$ 1.234,567891"],
]);
table("formatPpm", base.formatPpm, [
  [190_000, "19 %"],
  [125_000, "12,5 %"],
  [0, "0 %"],
  [1_234_567, 2, "123,46 %"],
  [193_500, 0, "19 %"],
  [195_000, 0, "20 %"],
]);
table("formatBytes", base.formatBytes, [
  [1023, "1023 B"],
  [1024, "1,0 KB"],
  [1_572_864, "1,5 MB"],
]);
table("formatRut", base.formatRut, [
  ["12345678-5", "12.345.678-5"],
  ["1234567-K", "1.234.567-K"],
  ["76.123.456-0", "76.123.456-0"],
  [null, "—"],
  ["12345678", "12345678"],
  ["-5", "-5"],
]);
table("formatDate", base.formatDate, [
  ["2026-03-05T10:00:00Z", "05-03-2026"],
  ["", "—"],
  [null, "—"],
  ["2026-03", "2026-03"],
]);
table("formatDayMonth", base.formatDayMonth, [
  ["2026-03-05", "5 mar"],
  ["2026-09-18", "18 sept"],
]);
table("addMonths", base.addMonths, [
  ["2026-11", 3, "2027-02"],
  ["2026-01", -1, "2025-12"],
]);

table("parseMoney", base.parseMoney, [
  ["$ 1.234.567", 1_234_567],
  ["1.234", 1234],
  ["-500", -500],
  ["−$1.500", -1500],
  ["CLP 1.500", 1500],
  ["abc", null],
  ["", null],
  ["12-3", null],
  ["12,5", "USD", 1250],
  ["USD 1.500,50", "USD", 150_050],
  ["1,0051", "USD", 101],
  ["-0,005", "USD", -1],
  ["1,200", null],
  ["$ 12,500", "USD", null],
  ["1.200,000", 1200],
  ["1,2,3", "USD", null],
  // A single point that three digits do not follow is a decimal mark.
  ["951.34", 951],
  ["951.34", "USD", 95_134],
  ["1234.5", 1235],
  ["1.2345", "USD", 123],
  ["1.234,5", "USD", 123_450],
  ["1,234.56", "USD", null],
  ["1.", 1],
  ["12,", 12],
  ["99999999999999999999", null],
]);
table("parseQty", base.parseQty, [
  ["2,5", 2500],
  [" 1.234 ", 1_234_000],
  ["2.5", 2500],
  ["0.250", 250],
  ["10.250", 10_250_000],
  ["0,001", 1],
  ["1,2345", null],
  ["-1", null],
  ["", null],
  ["3O", null],
]);
table("parsePercent", base.parsePercent, [
  ["19", 190_000],
  ["12,5 %", 125_000],
  ["12.5", 125_000],
  ["100", 1_000_000],
  ["100,01", null],
  ["-1", null],
  ["", null],
  ["%", null],
]);
table("parseDate", base.parseDate, [
  ["5-3-2026", "2026-03-05"],
  ["05/03/26", "2026-03-05"],
  ["05032026", "2026-03-05"],
  ["2026-03-05", "2026-03-05"],
  ["29-2-2024", "2024-02-29"],
  ["29-2-2026", null],
  ["31-4-2026", null],
  ["5-13-2026", null],
  ["hoy", null],
  ["", null],
]);
table("parseWhole", base.parseWhole, [
  ["150", 150],
  ["1.000", 1000],
  ["1,5", null],
  ["1.5", null],
  ["-3", null],
]);
table("parseMonth", base.parseMonth, [
  ["3-2026", "2026-03"],
  ["13-2026", null],
]);
table("plainDecimal", base.plainDecimal, [
  [1_234_500, 3, "1234,5"],
  [-5, 2, "-0,05"],
  [0, 3, "0"],
  [1500, 0, "1500"],
]);
table("normalizeText", base.normalizeText, [["  ÑUÑOA   Árbol ", "nunoa arbol"]]);
