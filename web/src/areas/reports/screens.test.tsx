// @vitest-environment jsdom
import { act } from "react";
import { expect, test, vi } from "vitest";
import type { ReportResult } from "../../base/api";
import { backend } from "../../core/backend";
import { fakeBackend } from "../../core/fake";
import { navigate } from "../../core/router";
import { button, click, draw, settle } from "../../ui/testing";
import Analysis from "./analysis";

const shown = () => document.body.textContent;

test("without the right to see sales there is only the catalogue, whatever the address says", async () => {
  const { calls } = fakeBackend({ report_catalog: () => [] });
  navigate("/analisis?tab=clientes");
  await draw(<Analysis />, ["reportes.ver"]);
  expect(calls.map(([name]) => name)).toEqual(["report_catalog"]);
  expect(document.querySelector("[role=tab]")).toBeNull();
});

const vatReport = (shown = 2500): ReportResult => ({
  id: "iva",
  title: "IVA",
  description: "",
  from: "2025-01-01",
  to: "2025-01-31",
  uses_period: true,
  columns: [{ key: "neto", label: "Neto", kind: "money" }],
  rows: Array.from({ length: shown }, () => [7]),
  totals: [17_500],
  links: [],
  rows_left_out: 2500 - shown,
  kpis: [],
  notes: [],
  chart: null,
});

test("a refused period leaves the last report in view, but not to be exported as the new one", async () => {
  fakeBackend({
    report_catalog: () => [],
    report: ({ params }) =>
      params.from === "1990-01-01"
        ? Promise.reject(new Error("Elige un período de hasta 10 años"))
        : vatReport(params.shown!),
  });
  navigate("/analisis?r=iva");
  await draw(<Analysis />, ["reportes.ver", "reportes.exportar"]);
  expect(shown()).toContain("Se muestran 2.000 de 2.500 filas");
  expect(button("CSV").disabled).toBe(false);

  await act(async () => navigate("/analisis?r=iva&periodo=custom&desde=1990-01-01"));
  expect(shown()).toMatch(/Elige un período de hasta 10 años.*\$17\.500/);
  expect(button("CSV").disabled).toBe(true);
});

test("the exported file has the rows that the screen leaves out", async () => {
  const save_report_file = vi.fn();
  fakeBackend({
    report_catalog: () => [],
    report: ({ params }) => vatReport(params.shown ?? undefined),
    save_report_file,
  });
  backend.choosePlace = async () => ({ name: "iva.csv" });
  navigate("/analisis?r=iva");
  await draw(<Analysis />, ["reportes.ver", "reportes.exportar"]);
  await click("CSV");
  while (!shown().includes("Reporte exportado")) await settle();
  expect(atob(save_report_file.mock.calls[0]![0].bytes).match(/^7\r?$/gm)).toHaveLength(2500);
});
