import { expect, test } from "vitest";
import cases from "../../../../tests/cases/landed_cost.json";
import { sum } from "../../base";
import type { LandedCostLine, LandedCostSheet } from "../../base/api";
import { drawnCases } from "../../base/drawn-cases";
import { allocate, importCostSheet, type LandedCostInput, sheetOfImport } from "./landed-cost";

test.each(cases.sheets)("$why", ({ but, gives }) => {
  const sheet = importCostSheet({ ...cases.usual, ...but } as LandedCostInput);
  for (const [pointer, figure] of Object.entries(gives)) expect(sheet).toHaveProperty(pointer.split("/"), figure);
});

test.each(cases.shares)("$amount over $weights", ({ amount, weights, shares }) => {
  expect(allocate(amount, weights)).toEqual(shares);
});

const drawn = await drawnCases<LandedCostInput, LandedCostSheet>("landed_cost");

test("the sheet is the program's, figures and notes", () => {
  for (const { input, result } of drawn) expect(importCostSheet(input), JSON.stringify(input)).toEqual(result);
  expect(new Set(drawn.flatMap(({ result }) => result.notes.map(note => note.slice(0, 12)))).size).toBe(6);
});

test("the lines' shares of every cost add up to it", () => {
  const columns: Record<string, keyof LandedCostLine> = {
    flete: "freight_clp",
    seguro: "insurance_clp",
    derechos: "duty_clp",
    iva_importacion: "vat_clp",
  };
  for (const { input } of drawn.filter(({ input }) => input.items.length > 0)) {
    for (const cost of input.costs) {
      const { items } = importCostSheet({ ...input, costs: [{ ...cost, recoverable: false }] });
      expect(sum(items.map(line => line[columns[cost.kind] ?? "local_clp"]))).toBe(cost.amount_clp);
    }
  }
});

test("another rate or currency revalues only the costs that borrow the import's", () => {
  const terms = {
    ...cases.usual,
    currency_code: "USD",
    allocation_basis: "valor",
    transport_freight_minor: null,
  } as const;
  const freight = {
    kind: "flete",
    status: "vigente",
    currency_code: "USD",
    currency_decimals: 2,
    amount_minor: 10_000,
    rate_e6: null,
    payable_amount_minor: null,
    allocation_basis: null,
    recoverable_tax: false,
  } as const;
  const costs = [
    freight,
    { ...freight, payable_amount_minor: 70_000 },
    { ...freight, rate_e6: 800_000_000 },
    { ...freight, status: "anulado" } as const,
  ];
  expect(sheetOfImport(terms, terms.items, costs)).toMatchObject({ freight_clp: 240_000, notes: [] });
  expect(sheetOfImport({ ...terms, currency_code: "EUR" }, terms.items, costs)).toMatchObject({
    freight_clp: 150_000,
    notes: ["Flete internacional en USD no tiene tipo de cambio: no se sumó."],
  });
});
