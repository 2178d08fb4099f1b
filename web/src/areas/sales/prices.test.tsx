// @vitest-environment jsdom

import { act } from "react";
import { expect, test } from "vitest";
import type { BusinessProfile, ProductSummary, PromotionEntry, QuoteDetail } from "../../base/api";
import { fakeBackend } from "../../core/fake";
import { button, click, draw, field, labelled, press, settle, type } from "../../ui/testing";
import EditorRoute from "./editor";
import QuotePage from "./quote";

const PAN = {
  uid: "p1",
  name: "Pan",
  kind: "servicio",
  sku: "P",
  taxable: true,
  price_minor: 1261,
  cost_e4: 8_410_000,
} as ProductSummary;

async function beginWithBread(query = "") {
  location.hash = `#/ventas/nueva${query}`;
  await draw(<EditorRoute />);
  await settle();
  await type(field("Agregar producto o servicio"), "pan");
  await settle();
  await press("Enter");
}

test("a shop's prices are typed with VAT until it chooses otherwise, and either way they are kept", async () => {
  const { calls } = fakeBackend({
    business: () => ({ tax_enabled: true, tax_rate_ppm: 190_000 }) as BusinessProfile,
    promotions: () => [],
    count_products: ({ filter }) => (filter?.view === "con_iva" ? 2 : 1),
    search_products: () => [{ ...PAN, gross_price_minor: 1500 }],
  });
  await beginWithBread();
  const price = () => field("Precio unitario de Pan").value;
  const saved = async () => {
    await click("Guardar y continuar");
    const { unit_price_minor, gross_price_minor } = (calls.at(-1)![1] as never as Saved).input.lines[0]!;
    return [unit_price_minor, gross_price_minor];
  };
  expect(price()).toBe("$1.500");
  await act(async () => labelled("Precios sin IVA").click());
  expect(price()).toBe("$1.261");
  expect(await saved()).toEqual([1261, 1500]);

  await type(field("Precio unitario de Pan"), "1300");
  expect(await saved()).toEqual([1300, null]);
  await act(async () => labelled("Precios con IVA").click());
  await type(field("Precio unitario de Pan"), "5000");
  expect(document.body.textContent).toContain("$4.202 sin IVA");
  expect(await saved()).toEqual([4202, 5000]);

  await type(field("Descripción de Pan"), "Queque");
  expect(document.body.textContent).toContain("Sigue siendo Pan");
  expect(document.body.textContent).not.toContain("queda bajo el costo");
  await type(field("Precio unitario de Queque"), "1000"); // 840 without VAT
  expect(document.body.textContent).toContain("queda bajo el costo");
});

test("whoever sells something exempt says so by line, and is asked no more where", async () => {
  const { calls } = fakeBackend({
    business: () => ({ tax_enabled: true, tax_rate_ppm: 190_000, prices_with_vat: true }) as BusinessProfile,
    promotions: () => [],
    search_products: () => [],
  });
  const write = async (description: string, price: string) => {
    await type(field("Agregar producto o servicio"), description);
    await settle();
    await press("Enter");
    await type(field(`Precio unitario de ${description}`), price);
  };
  const begin = async (address: string) => {
    location.hash = address;
    await draw(<EditorRoute key={address} />);
    await settle();
  };
  await begin("#/ventas/nueva");
  await write("Clase", "25000");
  await write("Manual", "11900");
  expect(document.querySelectorAll("[type=checkbox]")).toHaveLength(0);
  await click("¿Algo no lleva IVA?");
  expect(document.activeElement).toBe(labelled("Afecto a IVA"));
  await act(async () => labelled("Afecto a IVA").click());
  expect(field("Precio unitario de Clase").value).toBe("$25.000");
  expect(document.body.textContent).toContain("exento de IVA");
  await click("Guardar y continuar");
  expect((calls.at(-1)![1] as never as Saved).input.lines).toMatchObject([
    { unit_price_minor: 25_000, gross_price_minor: null, taxable: false },
    { unit_price_minor: 10_000, gross_price_minor: 11_900, taxable: true },
  ]);

  await begin("#/cotizaciones/nueva");
  await write("Clase", "25000");
  expect(labelled("Afecto a IVA").checked).toBe(true);
});

test("prices typed before the first rate are what the customer pays, if the user says so", async () => {
  const { calls } = fakeBackend({
    business: () => ({ tax_enabled: true, tax_rate_ppm: null }) as BusinessProfile,
    update_business: () => ({ tax_enabled: true, tax_rate_ppm: 190_000, prices_with_vat: true }) as BusinessProfile,
    promotions: () => [],
    prices_without_vat: () => ({ products: 0, quotes: 0, sales: 0 }),
    search_products: () => [{ ...PAN, price_minor: 1500 }],
  });
  location.hash = "#/ventas/nueva";
  await draw(<EditorRoute />, ["config.editar"]);
  await settle();
  await type(field("Agregar producto o servicio"), "pan");
  await settle();
  await press("Enter");
  await click("Anotar la tasa");
  await settle();
  await type(labelled("Tasa de IVA que aplicas"), "19");
  expect(document.body.textContent).toContain("(este documento)");
  await act(async () => labelled("Ya lo incluyen").click());
  await press("Enter");
  expect(field("Precio unitario de Pan").value).toBe("$1.500");
  await click("Guardar y continuar");
  const { input } = calls.at(-1)![1] as never as Saved;
  expect(input.lines).toMatchObject([{ unit_price_minor: 1261, gross_price_minor: 1500 }]);
});

test("prices are typed as the document's own are, else as the business chose", async () => {
  const business = { tax_enabled: true, tax_rate_ppm: 190_000, prices_with_vat: true } as BusinessProfile;
  const line = { line_no: 1, product_uid: null, description: "Pan", qty_milli: 1000, discount_ppm: 0, taxable: true };
  const sale = { uid: "v1", doc_type: "VEN", issue_date: "2025-03-10", totals: { net_minor: 1 }, terms: null };
  const fake = fakeBackend({
    business: () => business,
    promotions: () => [],
    update_business: ({ patch }) => Object.assign(business, patch),
    product: () => PAN,
  });
  const withVat = async (price?: object, rights: "config.editar"[] = []) => {
    fake.handlers.sale = () => ({ ...sale, lines: [{ ...line, ...price }] }) as never;
    location.hash = "#/ventas/nueva";
    await draw(<EditorRoute key={JSON.stringify(price)} uid={price && "v1"} />, rights);
    await settle();
    return labelled("Precios con IVA").checked;
  };
  const typed = { unit_price_minor: 1000, gross_price_minor: null };
  expect(await withVat()).toBe(true);
  expect(await withVat(typed)).toBe(false);
  expect(await withVat({ ...typed, product_uid: "p1", unit_price_minor: 1261 })).toBe(true); // it came with the product
  await withVat(undefined, ["config.editar"]);
  await act(async () => labelled("Precios sin IVA").click());
  expect(business.prices_with_vat).toBe(false);
  expect(await withVat({ ...typed, gross_price_minor: 1190 })).toBe(true);
});

const QUOTE = {
  ...{ uid: "q1", number: "COT-000001", customer_name: "Eva", customer_uid: null, issue_date: "2025-03-10" },
  ...{ valid_until: null, sale_uid: null, notes: null, status: "aceptada" },
  totals: { net_minor: 0, exempt_minor: 2000, discount_minor: 0, tax_minor: 0, total_minor: 2000 },
  lines: [{ line_no: 1, description: "Pan", qty_milli: 2000, unit_price_minor: 1000, discount_ppm: 0, taxable: true }],
} as unknown as QuoteDetail;

test.each([
  ["Mantener $2.000", 840, 1000],
  ["Cambiar a $2.380", 1000, undefined],
])("a quote that was told before there was VAT asks what its customer pays: %s", async (choice, net, gross) => {
  const { calls } = fakeBackend({
    business: () => ({ tax_enabled: true, tax_rate_ppm: 190_000 }) as BusinessProfile,
    quote: () => QUOTE,
    save_quote: () => ({ ...QUOTE, totals: { ...QUOTE.totals, total_minor: 2380 } }),
  });
  await draw(<QuotePage uid="q1" />, ["ventas.crear"]);
  expect(button("Convertir en venta").disabled).toBe(true);
  await click(choice);
  const { input } = calls.at(-1)![1] as never as Saved;
  expect([input.lines[0]!.unit_price_minor, input.lines[0]!.gross_price_minor]).toEqual([net, gross]);
  expect(button("Convertir en venta").disabled).toBe(false);
});

test("a rejected quote can be opened again", async () => {
  const { calls } = fakeBackend({
    quote: () => ({ ...QUOTE, status: "rechazada" }),
    set_quote_status: ({ status }) => ({ ...QUOTE, status }) as QuoteDetail,
  });
  await draw(<QuotePage uid="q1" />, ["ventas.crear"]);
  await click("Volver a abrir");
  expect(calls.at(-1)).toEqual(["set_quote_status", { uid: "q1", status: "enviada" }]);
  expect(button("Convertir en venta")).toBeTruthy();
});

test("a voided sale that is typed again asks whether it is that one, and is paid as that was", async () => {
  const payments = [{ method: "Cheque", date: "2025-04-10", account_uid: "b", amount_minor: 51_296 }];
  const sums = { total_minor: 51_296, paid_minor: 51_296 };
  const voided = {
    beyond: { left_minor: 0, given_back: [] },
    uid: "v1",
    number: "VEN-000001",
    issue_date: "2025-03-10",
    terms: null,
    payments,
    ...sums,
  };
  const { calls } = fakeBackend({
    promotions: () => [],
    customer: () => ({ uid: "c1", name: "El Fogón" }) as never,
    search_products: () => [PAN],
    voided_sales_alike: () => [voided] as never,
    sale: () => voided as never,
  });
  await beginWithBread("?cliente=c1");
  for (const answer of ["No, es otra venta", "Sí, corregida"]) {
    await click("Guardar y continuar");
    expect(document.body.textContent).toContain("conserva los $51.296 que ya te habían pagado");
    await click(answer);
  }
  const saved = calls.filter(([name]) => name === "save_sale").map(([, args]) => (args as { input: object }).input);
  expect(saved).toMatchObject([
    { replaces_uid: undefined, terms: { payment: "" } },
    { replaces_uid: "v1", terms: { payment: "cheque", transfer_date: "2025-04-10" } },
  ]);
});

test("a voided sale from before the first rate is made anew at what its customer paid, and as he paid it", async () => {
  const lines = [{ line_no: 1, description: "Pan", qty_milli: 1000, unit_price_minor: 1500, gross_price_minor: null }];
  const totals = { net_minor: 0, exempt_minor: 1500, discount_minor: 0, tax_minor: 0, total_minor: 1500 };
  const payments = [{ method: "Cheque", date: "2025-03-10", account_uid: "b" }]; // the sale's day, which may change
  const voided = {
    beyond: { left_minor: 0, given_back: [] },
    uid: "v1",
    doc_type: "VEN",
    issue_date: "2025-03-10",
    totals,
    terms: null,
    payments,
  };
  const { calls } = fakeBackend({
    business: () => ({ tax_enabled: true, tax_rate_ppm: 190_000 }) as BusinessProfile,
    promotions: () => [],
    sale: () => ({ ...voided, lines: lines.map(line => ({ ...line, discount_ppm: 0, taxable: true })) }) as never,
  });
  location.hash = "#/ventas/nueva?de=v1";
  await draw(<EditorRoute />);
  await settle();
  await click("Guardar y continuar");
  const { input } = calls.at(-1)![1] as never as Saved;
  expect(input.lines).toMatchObject([{ unit_price_minor: 1261, gross_price_minor: 1500 }]);
  expect(input).toMatchObject({ replaces_uid: "v1" });
  expect(input.terms).toMatchObject({ payment: "cheque", transfer_date: null, account_uid: "b" });
});

test("another product's name, written over a line, sells that one at its price", async () => {
  const products = [PAN, { ...PAN, uid: "p2", name: "Torta de nuez", price_minor: 9000 }];
  const { calls } = fakeBackend({
    promotions: () => [],
    search_products: ({ query }) => products.filter(({ name }) => name.toLowerCase().startsWith(query.toLowerCase())),
  });
  const saved = () => (calls.filter(([name]) => name === "save_sale").at(-1)![1] as never as Saved).input.lines;
  await beginWithBread();
  const write = async (text: string) => {
    await type(document.querySelector("[data-field=description] input")!, text);
    await press("Enter", { ctrlKey: true });
    await settle();
    return document.body.textContent!.includes("Sigue siendo Pan");
  };
  expect(await write("Pan de molde")).toBe(false);
  expect(await write("Torta")).toBe(true);
  expect(saved()).toMatchObject([{ product_uid: "p1", description: "Torta", unit_price_minor: 1261 }]);
  expect(await write("torta de NUEZ")).toBe(false);
  expect(saved()).toMatchObject([{ product_uid: "p2", description: "Torta de nuez", unit_price_minor: 9000 }]);
});

test("promotions that fit and were passed over are asked about when saving, once", async () => {
  const rule = { items: [], all_products: true, buy: 3, pay: 2, customer_uids: [], tiers: [] } as never;
  const three = { uid: "m", name: "3x2", kind: "lleva_paga", rule, category_product_uids: [], active: true };
  const { calls } = fakeBackend({
    promotions: () => [{ ...three, starts_on: null, ends_on: null } as unknown as PromotionEntry],
    search_products: () => [{ ...PAN, price_minor: 900 }],
  });
  const saves = () => calls.filter(([name]) => name === "save_sale");
  const discount = () => (saves().at(-1)![1] as never as Saved).input.lines[0]!.discount_ppm;
  await beginWithBread();
  await type(field("Cantidad de Pan"), "3");
  await click("Guardar y continuar");
  expect(document.body.textContent).toContain("Con ellas el total es $1.800; sin ellas, $2.700.");
  await click("Cancelar");
  expect(saves()).toEqual([]);
  await click("Guardar y continuar");
  await click("Guardar sin aplicar");
  await click("Guardar y continuar");
  expect([saves().length, discount()]).toEqual([2, 0]);
  await type(field("Cantidad de Pan"), "2");
  await type(field("Cantidad de Pan"), "6");
  await click("Aplicar promociones");
  await click("Guardar y continuar");
  expect([saves().length, discount()]).toEqual([3, 333_333]);
});

interface Saved {
  input: {
    lines: { unit_price_minor: number; gross_price_minor: number | null; discount_ppm: number }[];
    terms: object;
  };
}
