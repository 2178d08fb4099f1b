// @vitest-environment jsdom

import { act } from "react";
import { expect, test } from "vitest";
import { todayIso } from "../../base";
import type { SaleDetail } from "../../base/api";
import { fakeBackend } from "../../core/fake";
import { click, draw, labelled } from "../../ui/testing";
import { EffectSaleDialog, MarkDocumentedDialog, VoidSaleDialog } from "./dialogs";

test("an old sale is documented on its own day, and stays in that month's return", async () => {
  const sale = { uid: "v1", number: "VEN-000001", issue_date: "2025-03-10" } as SaleDetail;
  const { calls } = fakeBackend({ mark_documented: () => sale });
  await draw(<MarkDocumentedDialog sale={sale} onDone={() => {}} onClose={() => {}} />);
  await click("Guardar");
  expect(calls).toMatchObject([["mark_documented", { reference: { issue_date: "2025-03-10" } }]]);
});

test.each([
  ["was noted afterwards", "2025-03-12", "2025-03-10"],
  ["waited as a draft", "2025-03-10", todayIso()],
])("a cash sale that %s proposes the day of its payment", async (_, noted, paid_on) => {
  const sale = { issue_date: "2025-03-10", timeline: [{ at: `${noted}T15:00:00Z` }], terms: null } as SaleDetail;
  const { calls } = fakeBackend({ effect_sale: () => sale });
  await draw(<EffectSaleDialog sale={sale} onDone={() => {}} onClose={() => {}} />);
  expect(document.body.textContent!.includes("La venta es del 10-03-2025")).toBe(paid_on !== "2025-03-10");
  await click("Confirmar venta");
  expect(calls).toMatchObject([["effect_sale", { input: { paid_on } }]]);
});

test("a sale on credit is due 30 days after its own date, whenever it is noted", async () => {
  const sale = { issue_date: "2025-03-10", customer_uid: "c1", timeline: [], terms: null } as unknown as SaleDetail;
  const { calls } = fakeBackend({ effect_sale: () => sale, customer_credit: () => null! });
  await draw(<EffectSaleDialog sale={sale} onDone={() => {}} onClose={() => {}} />);
  await act(async () => labelled("A crédito").click());
  await click("Confirmar venta");
  expect(calls.at(-1)).toMatchObject(["effect_sale", { input: { mode: "credito", due_date: "2025-04-09" } }]);
});

test("whoever voids something of a settled month learns what follows", async () => {
  const sale = {
    ...{ uid: "v1", number: "VEN-000001", issue_date: "2025-03-10", payments: [{ date: "2025-04-02" }] },
    ...{ commercial_state: "efectuada", documentation_state: "documentada", external_ref: null },
  } as unknown as SaleDetail;
  const { calls } = fakeBackend({ settled_months: () => ({ closed: ["2025-03", "2025-04"], declared: ["2025-03"] }) });
  await draw(<VoidSaleDialog sale={sale} onDone={() => {}} onClose={() => {}} />);
  expect(calls).toEqual([["settled_months", { booked: ["2025-03-10", "2025-04-02"], taxed: ["2025-03-10"] }]]);
  expect(document.body.textContent).toContain("Los libros de marzo 2025, abril 2025 están cerrados");
  expect(document.body.textContent).toContain("El F29 de marzo 2025 ya está declarado");
});
