// @vitest-environment jsdom

import { act } from "react";
import { expect, test } from "vitest";
import { addDays, formatDate, todayIso } from "../../base";
import type { WarehouseStock } from "../../base/api";
import { tellChangedElsewhere } from "../../core/backend";
import { fakeBackend } from "../../core/fake";
import { anyUnsaved } from "../../core/unsaved";
import { click, draw, field, labelled, settle, type } from "../../ui/testing";
import StockCountPage from "./count";

const product = (name: string) =>
  ({ product: { uid: name, name, sku: `SKU-${name}`, unit: "un" }, on_hand_milli: 10_000 }) as WarehouseStock;

const countedLater = ({ product }: WarehouseStock) => (product.name === "Clavo 1005" ? "2026-12-27" : null);

async function countAThousand() {
  const shelf = Array.from({ length: 1000 }, (_, index) => product(`Clavo ${1000 + index}`));
  const found = (query?: string | null) => shelf.filter(({ product }) => product.name.includes(query ?? ""));
  const { calls } = fakeBackend({
    warehouses: () => [{ uid: "b1", name: "Bodega principal", is_default: true, archived: false }] as never,
    warehouse_stock: ({ date, query, stretch }) =>
      found(query)
        .slice(stretch?.from ?? 0, stretch ? stretch.from + stretch.count : undefined)
        .map(stock =>
          date! < todayIso() ? { ...stock, on_hand_milli: 11_000, counted_later: countedLater(stock) } : stock,
        ),
    count_goods: ({ query }) => found(query).length,
    adjust_stock: ({ input }) => ({ number: "AJU-000001", moved_lines: input.lines.length }),
  });
  await draw(<StockCountPage />);
  const saved = () =>
    calls.flatMap(([command, args]) =>
      command === "adjust_stock"
        ? (args as { input: { lines: { product_uid: string; qty_milli: number }[] } }).input.lines.map(
            ({ product_uid, qty_milli }) => `${product_uid}: ${qty_milli / 1000}`,
          )
        : [],
    );
  return { shelf, saved };
}

Object.defineProperty(HTMLElement.prototype, "clientHeight", { value: 400 }); // ten rows are in view

const counted = (name: string) => field(`Inventario de ${name}`);
const goTo = (row: number) =>
  act(async () => {
    field("Productos").scrollTop = row * 40;
    field("Productos").dispatchEvent(new Event("scroll"));
  });
const search = async (text: string) => {
  await type(field("Buscar en el inventario"), text);
  await settle();
};

test("each count stays with its product, while the list scrolls, is searched and changes", async () => {
  const { shelf, saved } = await countAThousand();
  await type(counted("Clavo 1003"), "3");
  await goTo(1000);
  expect(counted("Clavo 1003")).toBeNull();
  await type(counted("Clavo 1999"), "99");

  shelf.unshift(product("Alicate")); // in another window: every row moves by one
  await goTo(402);
  await type(counted("Clavo 1400"), "40");
  expect(document.body.textContent).toContain("3 de 1.001 contados");
  await search("Clavo 15");
  await type(counted("Clavo 1500"), "50");
  await search("");
  expect(counted("Clavo 1003").value).toBe("3");
  expect(counted("Clavo 1002").value).toBe("");
  expect(document.body.textContent).toContain("4 de 1.001 contados · 4 con diferencias");

  await click("Actualizar inventario completo");
  expect(saved()).toEqual(["Clavo 1003: 3", "Clavo 1999: 99", "Clavo 1400: 40", "Clavo 1500: 50"]);
  expect(document.body.textContent).toContain("0 con diferencias");
  await goTo(1001);
  expect(counted("Clavo 1999").value).toBe("99");
  await type(counted("Clavo 1999"), "98"); // compared with what was saved
  expect(counted("Clavo 1999").closest("[role=row]")!.textContent).toContain("98 un −1");
});

test("a count is compared with the stock of its day, also when the day is chosen after it", async () => {
  const { saved } = await countAThousand();
  await type(counted("Clavo 1003"), "10");
  await type(counted("Clavo 1004"), "11");
  await type(counted("Clavo 1005"), "7");
  await type(labelled("Fecha"), formatDate(addDays(todayIso(), -3)));
  await settle();
  expect(counted("Clavo 1003").closest("[role=row]")!.textContent).toContain("10 un −1");
  expect(counted("Clavo 1005")).toBeNull();
  expect(document.body.textContent).toContain("SKU-Clavo 1005 · vale el inventario del 27-12-2026");
  await click("Actualizar inventario completo");
  expect(saved()).toEqual(["Clavo 1003: 10"]);
});

test("the system's stock is copied for products that nobody has looked at, and not over a count", async () => {
  const { saved } = await countAThousand();
  await type(counted("Clavo 1003"), "3");
  await click("Copiar stock actual");
  expect(document.body.textContent).toContain("1.000 de 1.000 contados · 1 con diferencias");
  await goTo(1000);
  expect(counted("Clavo 1999").value).toBe("10");
  await type(counted("Clavo 1999"), "9");
  await click("Actualizar inventario completo");
  expect(saved()).toEqual(["Clavo 1003: 3", "Clavo 1999: 9"]);

  await click("Limpiar");
  expect(counted("Clavo 1999").value).toBe("");
});

test("a stock that was only copied follows the day, and what was counted stays", async () => {
  const { saved } = await countAThousand();
  await type(counted("Clavo 1003"), "3");
  await click("Copiar stock actual");
  await type(labelled("Fecha"), formatDate(addDays(todayIso(), -3)));
  await settle();
  expect([counted("Clavo 1002").value, counted("Clavo 1003").value]).toEqual(["11", "3"]);
  await click("Actualizar inventario completo");
  expect(saved()).toEqual(["Clavo 1003: 3"]);
});

test("what moved while it was being counted is told before anything is saved, and every count stays", async () => {
  const { shelf, saved } = await countAThousand();
  const sell = (row: number, left: number) => {
    shelf[row] = { ...shelf[row]!, on_hand_milli: left * 1000 }; // in another window
  };
  await type(counted("Clavo 1002"), "2");
  await type(counted("Clavo 1003"), "9");
  await type(counted("Clavo 1004"), "10"); // as many as there were
  sell(3, 5);
  sell(4, 8);
  await click("Actualizar inventario completo");
  await click("Actualizando"); // the second press of a double click
  await settle(600);
  expect(saved()).toEqual([]);
  expect(document.body.textContent).toContain(
    "El stock cambió mientras contabas: Clavo 1003, Clavo 1004. No se guardó",
  );
  const row = counted("Clavo 1003").closest("[role=row]")!;
  expect(row.textContent).toContain("−5 mientras contabas: si contaste antes, son 45 un");
  await type(counted("Clavo 1003"), "4");
  sell(2, 6);
  await act(async () => tellChangedElsewhere()); // the count is not one of what is left
  await click("Actualizar inventario completo");
  await settle(600);
  expect(document.body.textContent).toContain("mientras contabas: Clavo 1002. No se guardó");
  await click("Actualizar inventario completo");
  expect(saved()).toEqual(["Clavo 1002: 2", "Clavo 1003: 4", "Clavo 1004: 10"]);
  expect(row.textContent).not.toContain("mientras contabas");

  await click("Actualizar inventario completo"); // what was settled is not asked about again
  sell(4, 7);
  await click("Actualizar inventario completo");
  expect(document.body.textContent).not.toContain("cambió");
});

test("once an update has saved what differs, nothing is left to save", async () => {
  await countAThousand();
  await type(counted("Clavo 1002"), "10"); // as many as there were
  expect(anyUnsaved()).toBe(true);
  await type(counted("Clavo 1003"), "9");
  await click("Actualizar stock");
  expect(anyUnsaved()).toBe(false);
  await act(async () => tellChangedElsewhere());
  expect(anyUnsaved()).toBe(false);
  await type(counted("Clavo 1004"), "9");
  expect(anyUnsaved()).toBe(true);
});

test("a quantity that cannot be says so, and a count below the system's that a voided sale may explain", async () => {
  const { shelf } = await countAThousand();
  shelf[2]!.undone_later_milli = 4000;
  await search("Clavo 1002");
  const row = () => counted("Clavo 1002").closest("[role=row]")!.textContent;
  await type(counted("Clavo 1002"), "-18,65");
  expect(row()).toContain("Solo números, desde 0");
  await type(counted("Clavo 1002"), "10");
  expect(row()).not.toContain("anulada");
  await type(counted("Clavo 1002"), "6");
  expect(row()).toContain("incluye 4 de una venta anulada después: si ese día aún no volvían, súmalos");
});
