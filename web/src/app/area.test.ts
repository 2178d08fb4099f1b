import { House } from "lucide-react";
import { expect, test } from "vitest";
import { type Area, activeItem, findPage, type MenuItem, menuFor } from "../core/area";
import type { FixedPath } from "../core/paths";
import { areaEntries, matchEntries } from "./palette-entries";

const item = (id: MenuItem["id"], path: FixedPath, more: Partial<MenuItem> = {}): MenuItem => ({
  id,
  label: id,
  icon: House,
  path,
  ...more,
});
const page = () => null;
const New = () => null;

const areas: Area[] = [
  {
    menu: [
      item("inicio", "/inicio"),
      item("config", "/config", { foot: true }),
      item("negocio", "/config/negocio", { foot: true, right: "config.ver" }),
    ],
    pages: { "/inicio": page, "/config/:section": page },
  },
  {
    menu: [
      item("vender", "/ventas", {
        right: "ventas.ver",
        children: [{ label: "Cotizaciones", path: "/ventas?tab=cotizaciones" }],
      }),
    ],
    pages: { "/ventas": page, "/ventas/nueva": New, "/ventas/:uid": page, "/cotizaciones/:uid": page },
    actions: [
      { title: "Nueva cotización", words: "presupuesto cot", path: "/cotizaciones/nueva", right: "ventas.crear" },
    ],
  },
  { menu: [item("comprar", "/compras", { profiles: ["negocio", "empresa"] })], pages: { "/compras": page } },
];
const ids = (items: MenuItem[]) => items.map(({ id }) => id);
const shown = { can: () => true, term: (term: string) => term, reports: [] };

test("finds the page of a path", () => {
  expect(findPage(areas, ["ventas", "nueva"])?.Page).toBe(New);
  expect(findPage(areas, ["ventas", "7"])?.props).toEqual({ uid: "7" });
  expect(findPage(areas, ["ventas", "7", "editar"])).toBeNull();
});

test("marks the menu item that the page belongs to", () => {
  expect(activeItem(areas, "/ventas/7")?.id).toBe("vender");
  expect(activeItem(areas, "/cotizaciones/7")?.id).toBe("vender");
  expect(activeItem(areas, "/config/usuarios")?.id).toBe("config");
  expect(activeItem(areas, "/config/negocio")?.id).toBe("negocio");
  expect(activeItem(areas, "/comprasx")).toBeUndefined();
});

test("shows the menu by profile, choice and right", () => {
  const menu = menuFor(areas, "emprendedor", [], () => true);
  expect([menu.main, menu.hidden, menu.foot].map(ids)).toEqual([
    ["inicio", "vender"],
    ["comprar"],
    ["negocio", "config"],
  ]);
  const chosen = menuFor(areas, "emprendedor", ["comprar"], () => false);
  expect([chosen.main, chosen.hidden, chosen.foot].map(ids)).toEqual([["inicio", "comprar"], [], ["config"]]);
});

test("the palette finds entries by every word, in any case and accent", () => {
  const gone: string[] = [];
  const entries = areaEntries(areas, shown, path => gone.push(path));
  const titles = (text: string) => matchEntries(entries, text).map(({ title }) => title);
  expect(titles("  ")).toEqual(["Nueva cotización"]);
  expect(titles("COTIZACION nueva")).toEqual(["Nueva cotización"]);
  expect(titles("cot")).toEqual(["Nueva cotización", "vender › Cotizaciones"]);
  expect(titles("cot factura")).toEqual([]);
  matchEntries(entries, "presupuesto")[0]!.run();
  expect(gone).toEqual(["/cotizaciones/nueva"]);
});

test("the palette offers only what the role may do", () => {
  const titles = (...rights: string[]) =>
    areaEntries(areas, { ...shown, can: right => rights.includes(right) }, () => {}).map(({ title }) => title);
  expect(titles()).toEqual(["inicio", "comprar", "config"]);
  expect(titles("ventas.ver")).not.toContain("Nueva cotización");
});
