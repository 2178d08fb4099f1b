// @vitest-environment jsdom

import { act } from "react";
import { expect, test } from "vitest";
import type { CurrencyRow, ImportCost, ImportDetail, ImportLine } from "../../base/api";
import { BackendError } from "../../core/backend";
import { fakeBackend } from "../../core/fake";
import { click, draw, field, labelled, press, settle, type } from "../../ui/testing";
import { CostForm } from "./cost-form";
import ImportEditorPage from "./editor";

const choose = (label: string, value: string) =>
  act(async () => {
    labelled(label).value = value;
    labelled(label).dispatchEvent(new Event("change", { bubbles: true }));
  });
const chooseCurrency = (code: string) => choose("Moneda", code);

test("the prices keep their figure when the import's currency changes, and their cents on the way back", async () => {
  const { calls } = fakeBackend({
    currencies: () =>
      [
        { code: "CLP", decimals: 0 },
        { code: "USD", decimals: 2, last_rate_e6: 900_000_000 },
        { code: "CNY", decimals: 2 },
      ] as CurrencyRow[],
    incoterms: () => [],
    search_products: () => [],
    search_suppliers: () => [],
    save_import: () => ({ uid: "i1", number: "IMP-000001" }) as ImportDetail,
  });
  await draw(<ImportEditorPage />);
  await type(field("Agregar producto o servicio"), "Taladro");
  await settle();
  await press("Enter");
  await type(field("Precio unit. de Taladro"), "21,40");
  await type(labelled("Flete según el AWB o BL (USD)"), "180,25");

  await chooseCurrency("CLP");
  await click("Crear importación");
  expect(calls.at(-1)![1]).toMatchObject({
    input: { items: [{ unit_price_minor: 21 }], transport_freight_minor: 180 },
  });

  await chooseCurrency("USD");
  await click("Crear importación");
  expect(calls.at(-1)![1]).toMatchObject({
    input: { items: [{ unit_price_minor: 2140 }], transport_freight_minor: 18_025 },
  });

  await type(labelled("Tipo de cambio"), "951,34");
  await chooseCurrency("CNY"); // has no rate of its own, and not the dollar's
  expect(labelled("Tipo de cambio").value).toBe("");
  await chooseCurrency("USD");
  expect(labelled("Tipo de cambio").value).toBe("951,34");
});

test("amounts that another window has put into another currency are that currency's", async () => {
  const stored = (currency_code: string, unit_price_minor: number, transport_freight_minor: number) =>
    ({
      ...{ uid: "i1", number: "IMP-000001", editable: true, currency_code, transport_freight_minor, costs: [] },
      items: [{ product_uid: "p1", description: "Taladro", qty_milli: 1000, unit_price_minor }],
    }) as unknown as ImportDetail;
  const { calls, handlers } = fakeBackend({
    import: () => stored("CLP", 21_400, 180_000),
    currencies: () => [],
    incoterms: () => [],
    save_import: () => Promise.reject(new BackendError("cambiado", "cambió en otra ventana")),
  });
  await draw(<ImportEditorPage uid="i1" />);
  await type(field("Cantidad de Taladro"), "2");
  handlers.import = () => stored("USD", 2140, 18_025);
  await click("Guardar cambios");
  await settle(600);
  await click("Guardar cambios");
  expect(calls.filter(([command]) => command === "save_import").at(-1)![1]).toMatchObject({
    input: {
      ...{ currency_code: "USD", transport_freight_minor: 18_025 },
      items: [{ qty_milli: 2000, unit_price_minor: 2140 }],
    },
  });
});

test("so does the amount of a cost", async () => {
  const folder = {
    uid: "i1",
    stage: "ordenada",
    currency_code: "USD",
    rate_e6: null,
    allocation_basis: "valor",
    vat_recoverable: true,
    calc: {},
    items: [] as ImportLine[],
    costs: [] as ImportCost[],
  } as ImportDetail;
  const { calls } = fakeBackend({ search_suppliers: () => [], add_import_cost: () => folder });
  folder.costs = [{ kind: "iva_importacion", status: "anulado", cost_date: "2025-11-20" } as ImportCost];
  await draw(<CostForm folder={folder} onChange={() => {}} onClose={() => {}} />);
  await choose("Tipo de costo", "iva_importacion");
  expect(labelled("Fecha").value).toBe("20-11-2025"); // that of the voided one, whose F29 it stays in
  await choose("Tipo de costo", "otros");
  expect(labelled("Fecha").value).not.toBe("20-11-2025");
  expect(labelled("Moneda").value).toBe("CLP");
  await choose("Tipo de costo", "flete");
  await type(labelled("Monto"), "180,25");
  await choose("Tipo de costo", "seguro"); // no longer changes what the amount means
  expect(labelled("Moneda").value).toBe("USD");
  const saved = async (currency: string) => {
    await chooseCurrency(currency);
    await click("Agregar costo");
    return calls.at(-1)![1];
  };
  expect(await saved("CLP")).toMatchObject({ input: { currency_code: "CLP", amount_minor: 180 } });
  expect(await saved("USD")).toMatchObject({ input: { currency_code: "USD", amount_minor: 18_025 } });

  await chooseCurrency("CLP");
  await type(labelled("Monto"), "21,50"); // before the currency
  expect(await saved("USD")).toMatchObject({ input: { currency_code: "USD", amount_minor: 2150 } });
  await type(labelled("Monto"), "0,125");
  const before = calls.length;
  await press("Enter");
  expect(calls.length).toBe(before);
  expect(document.body.textContent).toContain("Hasta 2 decimales");
});
