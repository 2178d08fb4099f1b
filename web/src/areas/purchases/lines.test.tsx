// @vitest-environment jsdom

import { act, useState } from "react";
import { expect, test } from "vitest";
import type { ProductSummary } from "../../base/api";
import type { Answer } from "../../core/backend";
import { fakeBackend } from "../../core/fake";
import { draw, field, press, settle, type, typeNow } from "../../ui/testing";
import { costingOf } from "./costing";
import { type Line, LinesCard } from "./lines";

const costing = costingOf(null, false);

test("the supplier's last price is not lost when it arrives between two keys", async () => {
  type Prices = Answer<"price_history">;
  let answer!: (prices: Prices) => void;
  fakeBackend({
    search_products: () => [{ uid: "p1", name: "Taladro", cost_e4: 300_000_000, price_minor: 0 }] as ProductSummary[],
    price_history: () => new Promise(done => (answer = done)),
  });
  function Purchase() {
    const [lines, setLines] = useState<Line[]>([]);
    return <LinesCard {...{ lines, setLines, costing }} onWithVat={() => {}} supplierUid="s1" stocks />;
  }
  await draw(<Purchase />, ["compras.ver"]);
  await type(field("Agregar producto o servicio"), "tala");
  await press("Enter");
  await act(async () => {
    answer([{ supplier_uid: "s1", supplier_name: "Sur", date: "2026-03-05", unit_price_minor: 32_000 }] as Prices);
    await new Promise(done => setTimeout(done));
    typeNow(field("Cantidad de Taladro"), "12");
  });
  expect([field("Cantidad de Taladro").value, field("Costo unitario de Taladro").value]).toEqual(["12", "$32.000"]);
});

test("an invoice is typed without looking: known or not, the cost comes after the quantity", async () => {
  const products = [
    { uid: "p1", name: "Filtro", cost_e4: 0 },
    { uid: "p2", name: "Bujía", cost_e4: 18_300_000 },
  ] as ProductSummary[];
  const found = (query: string) => products.filter(({ name }) => name.toLowerCase().startsWith(query));
  fakeBackend({ search_products: ({ query }: { query: string }) => found(query) });
  let typed: Line[] = [];
  function Purchase() {
    const [lines, setLines] = useState<Line[]>([]);
    typed = lines;
    return <LinesCard {...{ lines, setLines, costing }} onWithVat={() => {}} supplierUid="s1" stocks />;
  }
  await draw(<Purchase />);
  field("Agregar producto o servicio").focus();
  const enter = async (...texts: string[]) => {
    for (const text of texts) {
      const at = document.activeElement as HTMLInputElement;
      if (text) await type(at, text);
      if (at.role === "combobox") await settle();
      await press("Enter");
    }
  };
  await enter("fil", "7", "buj"); // a cost was passed over
  expect(document.activeElement).toBe(field("Costo unitario de Filtro"));
  expect(document.body.textContent).toContain("Escribe solo números.");
  await enter("2745", "buj", "4", "", "12"); // nor is a number a line of its own
  expect(typed.map(line => [line.description, line.qty_milli, line.unit_price_minor])).toEqual([
    ["Filtro", 7000, 2745],
    ["Bujía", 4000, 1830],
  ]);
});
