// @vitest-environment jsdom

import { expect, test, vi } from "vitest";
import type { CreditDocStatus } from "../../base/api";
import { anyUnsaved } from "../../core/unsaved";
import { click, draw, labelled, type } from "../../ui/testing";
import { CreditDocRow } from "./credit-doc";

test("a credit document is not saved, nor given a file, while its date cannot be read", async () => {
  const doc = {
    label: "Carpeta tributaria",
    status: "recibido",
    issued_on: "2026-03-05",
    verified_on: null,
  } as CreditDocStatus;
  const onSave = vi.fn(async () => {});
  await draw(<CreditDocRow open customer="c1" doc={doc} onSave={onSave} onToggle={() => {}} onAttached={() => {}} />, [
    "clientes.editar",
    "documentos.subir",
  ]);

  await type(labelled("Fecha del documento (opcional)"), "31-02-2026");
  await click("Guardar");
  await click("Subir archivo");
  expect(onSave).not.toHaveBeenCalled();
  expect(document.querySelector("dialog")).toBeNull();
  expect(anyUnsaved()).toBe(true);

  await type(labelled("Fecha del documento (opcional)"), "28-02-2026");
  await click("Guardar");
  expect(onSave).toHaveBeenCalledWith(expect.objectContaining({ issued_on: "2026-02-28" }));
  expect(anyUnsaved()).toBe(false);
});
