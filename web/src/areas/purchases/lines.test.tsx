// @vitest-environment jsdom

import { act, useState } from "react";
import { expect, test } from "vitest";
import type { ProductSummary } from "../../base/api";
import type { Answer } from "../../core/backend";
import { fakeBackend } from "../../core/fake";
import { draw, field, press, type, typeNow } from "../../ui/testing";
import { type Line, LinesCard } from "./lines";

test("the supplier's last price is not lost when it arrives between two keys, and is typed over next", async () => {
  type Prices = Answer<"price_history">;
  let answer!: (prices: Prices) => void;
  fakeBackend({
    search_products: () => [{ uid: "p1", name: "Taladro", cost_e4: 300_000_000, price_minor: 0 }] as ProductSummary[],
    price_history: () => new Promise(done => (answer = done)),
  });
  function Purchase() {
    const [lines, setLines] = useState<Line[]>([]);
    return <LinesCard lines={lines} setLines={setLines} supplierUid="s1" rate_ppm={null} />;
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
  await press("Enter");
  expect(document.activeElement).toBe(field("Costo unitario de Taladro"));
});
