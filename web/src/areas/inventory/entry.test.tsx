// @vitest-environment jsdom

import { act } from "react";
import { expect, test } from "vitest";
import type { AwaitedGoods, ProductInventory, ProductSummary } from "../../base/api";
import { SAVED_ELSEWHERE } from "../../core/backend";
import { fakeBackend } from "../../core/fake";
import { draw, field, press, settle, type } from "../../ui/testing";
import StockEntryPage from "./entry";

test("goods that arrive in another window are no longer announced, and what was typed stays", async () => {
  const lamp = { uid: "p1", name: "Lámpara", sku: "L1", kind: "producto", unit: "un", cost_e4: 0 } as ProductSummary;
  let awaited = [{ source_type: "IMP", source_uid: "i1", number: "IMP-000001", qty_milli: 50_000 }] as AwaitedGoods[];
  fakeBackend({
    warehouses: () => [{ uid: "b1", name: "Bodega principal", is_default: true, archived: false }] as never,
    search_products: () => [lamp],
    product_inventory: () => ({ product: lamp, by_warehouse: [], awaited }) as unknown as ProductInventory,
  });
  await draw(<StockEntryPage />);
  await type(field("Agregar producto o servicio"), "Lámpara");
  await settle();
  await press("Enter");
  await type(field("Cantidad de Lámpara"), "7");
  expect(document.body.textContent).toContain("50 un por llegar");
  awaited = [];
  await act(async () => void dispatchEvent(new Event(SAVED_ELSEWHERE)));
  expect(document.body.textContent).not.toContain("por llegar");
  expect(field("Cantidad de Lámpara").value).toBe("7");
});
