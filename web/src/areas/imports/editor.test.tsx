// @vitest-environment jsdom

import { act } from "react";
import { expect, test } from "vitest";
import type { CurrencyRow, ImportCost, ImportDetail, ImportLine } from "../../base/api";
import { fakeBackend } from "../../core/fake";
import { click, draw, field, labelled, press, settle, type } from "../../ui/testing";
import { CostForm } from "./cost-form";
import { CostsCard } from "./costs";
import { CloseDialog, ReceiveDialog } from "./dialogs";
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

test("so does the amount of a cost", async () => {
  const folder = {
    uid: "i1",
    stage: "cotizacion",
    currency_code: "USD",
    rate_e6: null,
    allocation_basis: "valor",
    calc: {},
    items: [] as ImportLine[],
  } as ImportDetail;
  const { calls } = fakeBackend({ search_suppliers: () => [], add_import_cost: () => folder });
  await draw(<CostForm folder={folder} onChange={() => {}} onClose={() => {}} />);
  await choose("Tipo de costo", "otros");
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

test("whoever registers payments pays what an import cost, also without the right to change the import", async () => {
  const cost = { id: 7, kind: "flete", status: "vigente", payable_amount_minor: 900, payable_due: "2040-01-31" };
  const folder = { uid: "i1", stage: "cerrada", costs: [cost as ImportCost] } as ImportDetail;
  const { calls } = fakeBackend({ money_accounts: () => [], pay_import_cost: () => folder });
  await draw(<CostsCard folder={folder} onChange={() => {}} />, ["dinero.registrar"]);
  await click("Pagar");
  await click("Registrar pago");
  expect(calls.at(-1)).toMatchObject(["pay_import_cost", { uid: "i1", costId: 7, amountMinor: 900 }]);
});

test.each([
  ["received", ReceiveDialog],
  ["closed", CloseDialog],
])("an import that is %s names the costs and the credit that it lacks", async (_, Dialog) => {
  const folder = {
    items: [] as ImportLine[],
    costs: [{ kind: "seguro", status: "vigente", is_estimate: true }],
    incoterm_info: { content: { agregar: ["flete", "seguro"] } },
    calc: { vat_clp: 19_000 },
  } as unknown as ImportDetail;
  const missing = async (vat_recoverable: boolean) => {
    await draw(<Dialog folder={{ ...folder, vat_recoverable }} onChange={() => {}} onClose={() => {}} />);
    return [...document.querySelectorAll("li")].map(item => item.textContent);
  };
  const costs = ["Montos reales: Seguro", "Flete internacional"];
  expect(await missing(true)).toEqual([...costs, "IVA de importación: sin él, el F29 no lo toma como crédito"]);
  expect(await missing(false)).toEqual(costs);
});
