// @vitest-environment jsdom

import { act } from "react";
import { expect, test, vi } from "vitest";
import { choices } from "../base";
import * as ui from ".";
import { click, draw } from "./testing";

test("a refusal brings the user to the line that it names, or to the field whose label it holds", async () => {
  const columns: ui.LineColumn<{ key: number; description: string; qty_milli: number }>[] = [
    { kind: "text", field: "description", header: "Descripción" },
    { kind: "qty", field: "qty_milli", header: "Cantidad" },
  ];
  const lines = [5, 7, 8].map(key => ({ key, description: `Clavo ${key}`, qty_milli: 1000 }));
  const common = { value: "", onChange: () => {} };
  const save = vi.fn();
  const form = (fixed: boolean) => (
    <ui.FormPanel title="Prueba" action="Guardar" onSave={save} onClose={() => {}}>
      <ui.TextField label="Fecha" {...common} />
      <ui.TextField label="Fecha de término" optional {...common} />
      <ui.TextField label="RUT" {...common} />
      <ui.Segmented label="Forma de pago" options={choices({ "": "Efectivo", cheque: "Cheque" })} {...common} />
      <ui.LineEditor
        label="Líneas"
        {...{ columns, lines, fixed }}
        onChange={() => {}}
        lineName={line => line.description}
      />
      <ui.TextArea label="Notas" {...common} />
    </ui.FormPanel>
  );
  for (const [message, name, fixed = false] of [
    ["RUT: el dígito verificador no corresponde", "RUT"],
    ["La fecha de termino es anterior al inicio", "Fecha de término (opcional)"],
    ["Elige la forma de pago de esta fecha", "Efectivo"],
    ["Revisa la línea 3: la cantidad debe ser mayor que cero", "Cantidad de Clavo 8"],
    ["Revisa la línea 2: el producto está archivado", "Descripción de Clavo 7"],
    ["Línea 8: la cantidad supera lo pendiente", "Cantidad de Clavo 8", true],
    ["La ruta no existe", "Notas"], // speaks of nothing here
  ] as const) {
    await draw(form(fixed));
    await act(async () => document.querySelector("textarea")!.focus());
    save.mockRejectedValueOnce(new Error(message));
    await click("Guardar");
    const focused = document.activeElement as HTMLInputElement;
    expect(focused.getAttribute("aria-label") ?? focused.labels![0]!.textContent).toBe(name);
  }
});
