import { expect, test } from "vitest";
import { areas } from "../areas";
import { viewLabel } from "../base";
import { REPORTS } from "../base/tables";
import { findPage } from "../core/area";
import { PATTERNS, RECORDS, SECTIONS } from "../core/paths";
import { parseRoute } from "../core/router";
import { frameArea } from "./frame-area";
import { areaEntries, matchEntries } from "./palette-entries";

const all = [...areas, frameArea];
const leadsNowhere = (link: string) => !findPage(all, parseRoute(link).segments);

test("every path that the compiler accepts has its page", () => {
  expect([...PATTERNS, ...Object.values(RECORDS).map(({ at }) => `${at}7`)].filter(leadsNowhere)).toEqual([]);
  expect(
    all
      .flatMap(area => area.settings ?? [])
      .map(({ id }) => id)
      .sort(),
  ).toEqual([...SECTIONS].sort());
});

// Read from its source, so that also the links are followed which only a rare state of a business brings out.
test("every link that the back end writes leads to a page", () => {
  const sources = import.meta.glob<string>("../../../src/areas/**/*.{cpp,hpp}", {
    eager: true,
    query: "?raw",
    import: "default",
  });
  const links = Object.values(sources)
    .flatMap(source => [...source.matchAll(/(?<!starts_with\()["'](\/[a-z][^"'\s]*)["']/g)])
    .map(([, link]) => link!.replaceAll("{}", "7").replace(/\/$/, "/7"));
  expect(links).toContain("/compras/doc/7");
  expect(links.filter(leadsNowhere)).toEqual([]);
});

test("what people type into the palette finds its place", () => {
  const gone: string[] = [];
  const reports = REPORTS.map(report => ({ ...report, available: report.id !== "utilidad" }));
  const shown = {
    can: () => true,
    term: (term: Parameters<typeof viewLabel>[0]) => viewLabel(term, "simple"),
    reports,
  };
  const entries = areaEntries(all, shown, path => gone.push(path));
  const found = (typed: string) => {
    gone.length = 0;
    for (const entry of matchEntries(entries, typed)) entry.run();
    return gone;
  };
  const tax = "/contabilidad?tab=";
  for (const [typed, path] of Object.entries({
    mayor: "/analisis?r=libro_mayor",
    "libro diario": "/analisis?r=libro_diario",
    balance: "/analisis?r=balance_general",
    "Estado de Resultados": "/analisis?r=estado_resultados",
    f29: `${tax}f29`,
    F22: `${tax}f22`,
    iva: `${tax}f29`,
    contabilidad: `${tax}contabilidad`,
    asiento: `${tax}contabilidad&seccion=asientos`,
    cierre: `${tax}contabilidad&seccion=cierre`,
    "plan de cuentas": `${tax}contabilidad&seccion=plan`,
    conciliar: "/dinero?tab=conciliacion",
    cartola: "/dinero?tab=conciliacion",
    banco: "/dinero?tab=cuentas",
    caja: "/dinero?tab=cuentas",
    cobrar: "/dinero?tab=por_cobrar",
    pagar: "/dinero?tab=por_pagar",
    previred: "/remuneraciones?tab=previred",
    liquidación: "/remuneraciones?tab=liquidaciones",
    sueldos: "/remuneraciones?tab=liquidaciones",
    finiquito: "/remuneraciones?tab=personas",
    respaldo: "/config/respaldos",
    usuarios: "/config/usuarios",
    stock: "/inventario?tab=existencias",
    bodega: "/inventario?tab=bodegas",
  }))
    expect(found(typed), typed).toContain(path);
  expect(found("utilidad")).toEqual([]);
  expect(entries.filter(entry => /undefined/.test(entry.title + entry.words))).toEqual([]);
  for (const entry of entries) entry.run();
  expect(gone.filter(leadsNowhere)).toEqual([]);
});
