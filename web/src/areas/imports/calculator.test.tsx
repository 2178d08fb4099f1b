// @vitest-environment jsdom

import { expect, test } from "vitest";
import type { ImportDetail } from "../../base/api";
import { fakeBackend } from "../../core/fake";
import { click, draw } from "../../ui/testing";
import { Calculator } from "./calculator";

test("a quotation that lacks a cost is opened with the others, and the user is told which to add", async () => {
  const added: string[] = [];
  const quotation = { uid: "i1", number: "IMP-000001" } as ImportDetail;
  fakeBackend({
    currencies: () => [],
    search_products: () => [],
    save_import: () => quotation,
    add_import_cost({ input }) {
      if (input.kind === "agente_aduana") throw new Error("el disco está lleno");
      added.push(input.kind);
      return quotation;
    },
  });
  await draw(<Calculator />, ["comex.editar"]);
  await click("Crear importación");

  expect(added).toEqual(["flete", "gastos_portuarios", "transporte_interno", "gastos_bancarios"]);
  expect(location.hash).toBe("#/comex/importacion/i1");
  expect(document.querySelector(".toast.success")).toBeNull();
  expect(document.querySelector(".toast.danger")?.textContent).toContain(
    "IMP-000001 quedó creada, pero sin agente de aduana ($180.000): el disco está lleno",
  );
});
