import { expect, test } from "vitest";
import type { PromotionEntry } from "../../base/api";
import { formOf, inputOf, newForm, packFigures, packMargin, ruleText } from "./form";

const product = (uid: string, qty_milli: number, price_minor: number, cost: number) => ({
  uid,
  sku: uid,
  name: uid.toUpperCase(),
  unit: "un",
  price_minor,
  gross_price_minor: null,
  taxable: true,
  cost_e4: cost * 10_000,
  qty_milli,
});
const products = [product("a", 2000, 1000, 600), product("b", 1000, 500, 300)];

test("what is missing is told before anything is sent", () => {
  const tier = (from: number | null, percent: number | null) => [{ key: 1, from, percent }];
  expect(() => inputOf(newForm("pack"))).toThrow("Escribe el precio del pack.");
  expect(() => inputOf({ ...newForm("pack"), fixed: false, percent: 1_000_000 })).toThrow(
    "Escribe el % de descuento del pack (entre 0 y 100).",
  );
  expect(() => inputOf({ ...newForm("preferencial"), percent: 0 })).toThrow(
    "Escribe el % de descuento (entre 0 y 100).",
  );
  expect(() => inputOf(newForm("cantidad"))).toThrow("Revisa los tramos");
  expect(() => inputOf({ ...newForm("cantidad"), tiers: tier(12_000, null) })).toThrow("Revisa los tramos");
});

test("only what its kind and scope use is sent", () => {
  const input = inputOf({
    ...newForm("preferencial"),
    percent: 125_000,
    price: { net: 5, gross: null },
    category_uid: "k",
    customers: [{ uid: "ana", name: "Ana" }],
  });
  expect(input.name).toBe("Cliente preferencial");
  expect(input.rule).toMatchObject({
    all_products: true,
    category_uid: null,
    items: [],
    pct_ppm: 125_000,
    pack_price_minor: null,
    pack_gross_minor: null,
    customer_uids: [],
  });
  expect(
    inputOf({ ...newForm("pack"), products, price: { net: 2000, gross: 2380 }, percent: 125_000 }).rule,
  ).toMatchObject({ pack_price_minor: 2000, pack_gross_minor: 2380, pct_ppm: null, items: [{ qty_milli: 2000 }, {}] });
});

test("a pack beside its parts, and a stored rule in words", () => {
  const price = { net: 2000, gross: null };
  expect(packFigures(products, price, null, null)).toMatchObject({
    regular: 2500,
    promo: 2000,
    cost: 1500,
    margin: 500,
  });
  const { margin, uncosted } = packFigures([products[0]!, product("b", 1000, 500, 0)], price, null, null);
  expect(packMargin(margin, uncosted, null)).toBe("margen a lo más $800 (sin el costo de B)");
  expect(packFigures(products, null, 100_000, null).promo).toBe(2250);
  const shelf = products.map(product => ({ ...product, gross_price_minor: 990 })); // two of one, one of the other
  const withVat = packFigures(shelf, { net: 2101, gross: 2500 }, null, 190_000);
  expect(withVat).toMatchObject({ regular: 2970, promo: 2500, cost: 1500, margin: 601 });

  const input = inputOf({
    ...newForm("cantidad"),
    products,
    mixed: true,
    tiers: [
      { key: 1, from: 12_000, percent: 125_000 },
      { key: 2, from: null, percent: null },
    ],
  });
  const stored = {
    ...input,
    uid: "p",
    status: "activa",
    category: null,
    products,
    category_product_uids: [],
    customers: [],
  } as unknown as PromotionEntry;
  expect(ruleText(stored)).toBe("12,5 % desde 12 en A, B (sumando productos)");
  expect(inputOf(formOf(stored))).toEqual(input);
});
