// @vitest-environment jsdom

import { expect, test } from "vitest";
import type { ImportDetail, ImportStage, StageChange } from "../../base/api";
import { fakeBackend } from "../../core/fake";
import { button, click, draw } from "../../ui/testing";
import FolderPage from "./folder";
import { sheetOfImport } from "./landed-cost";
import { reachedStages } from "./terms";

const changed = (from_stage: ImportStage | null, to_stage: ImportStage) =>
  ({ from_stage, to_stage, changed_at: `2026-12-0${to_stage.length % 9}T12:00:00Z` }) as StageChange;

test("a stage is reached when the import was in it, and no longer once it went back before it", () => {
  const reached = (...stage_history: StageChange[]) => [...reachedStages({ created_at: "", stage_history }).keys()];
  expect(reached(changed("cotizacion", "ordenada"), changed("ordenada", "recibida"))).toEqual([
    "cotizacion",
    "ordenada",
    "recibida",
  ]);
  const paidByMistake = [changed("ordenada", "pagada"), changed("pagada", "ordenada")];
  expect(reached(...paidByMistake, changed("ordenada", "embarcada"))).not.toContain("pagada");
  expect(reached(changed("ordenada", "recibida"), changed(null, "pagada"))).toContain("recibida");
});

test("whoever may pay settles the debts of an import, also its goods after they came", async () => {
  const terms = {
    currency_code: "USD",
    currency_decimals: 2,
    rate_e6: 943_500_000,
    allocation_basis: "valor",
  } as const;
  const folder = {
    ...{ ...terms, uid: "i1", number: "IMP-000001", stage: "recibida", created_at: "2026-12-01T12:00:00Z" },
    ...{ items: [], eta_history: [], receipts: [], timeline: [] },
    stage_history: [changed("cotizacion", "ordenada"), changed("ordenada", "recibida")],
    costs: [
      {
        id: 1,
        kind: "flete",
        status: "vigente",
        payable_amount_minor: 388_722,
        payable_due: "2027-01-01",
        payments: [],
      },
    ],
  } as unknown as ImportDetail;
  folder.calc = sheetOfImport({ ...folder, vat_ppm: null, transport_freight_minor: null }, [], []);
  const { calls } = fakeBackend({
    import: () => folder,
    mark_import_paid: () => ({ ...folder, stage_history: [...folder.stage_history, changed(null, "pagada")] }),
  });
  await draw(<FolderPage uid="i1" />, ["comex.ver", "dinero.registrar"]);
  expect(button("Pagar")).toBeDefined();
  expect(button("Agregar costo")).toBeUndefined();

  await click("Pago al proveedor");
  expect(document.querySelector("dialog a")!.textContent).toBe("Anotar el pago");
  await click("Confirmar");
  expect(calls.at(-1)).toEqual(["mark_import_paid", { uid: "i1", note: "" }]);
  expect(button("Pago al proveedor")).toBeUndefined();
});
