import { expect, test } from "vitest";
import cases from "../../../../tests/cases/cost_sheet.json";
import { costSheetTotals, formatRatio, grossFromNet, marginOnPrice, markupOnCost, netFromGross } from "./pricing";

test.each(cases)("cost sheet: $why", ({ sheet, rate_ppm, totals }) => {
  expect(costSheetTotals(sheet, rate_ppm)).toEqual(totals);
});

test("prices with and without VAT", () => {
  expect(grossFromNet(10_000, 190_000)).toBe(11_900);
  expect(netFromGross(11_900, 190_000)).toBe(10_000);
  expect(netFromGross(1000, 190_000)).toBe(840);
  expect([grossFromNet(500, null), netFromGross(500, null)]).toEqual([500, 500]);
});

test("profit beside the price and beside the cost", () => {
  expect(formatRatio(marginOnPrice(2000, 1500), 0)).toBe("25 %");
  expect(formatRatio(markupOnCost(2000, 1500), 2)).toBe("33,33 %");
  expect([marginOnPrice(0, 5), marginOnPrice(5, 0), markupOnCost(5, 0)].map(ratio => formatRatio(ratio))).toEqual([
    "—",
    "—",
    "—",
  ]);
});
