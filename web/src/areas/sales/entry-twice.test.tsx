// @vitest-environment jsdom

import type { ReactNode } from "react";
import { expect, test } from "vitest";
import type { ProductSummary, WarehouseSummary } from "../../base/api";
import { fakeBackend } from "../../core/fake";
import { click, draw, field, press, settle, type } from "../../ui/testing";
import StockEntryPage from "../inventory/entry";
import OrderEditorPage from "../purchases/order-editor";
import EditorRoute from "./editor";

const CABLE = {
  ...{ uid: "p1", name: "Cable", kind: "producto", sku: "C", unit: "un", price_minor: 990, cost_e4: 100_000 },
  taxable: true,
};

test.each<[string, string, ReactNode, string, string]>([
  ["sale", "#/ventas/nueva", <EditorRoute key="v" />, "Guardar y continuar", "Precio unitario"],
  ["quote", "#/cotizaciones/nueva", <EditorRoute key="c" />, "Guardar cotización", "Precio unitario"],
  ["purchase order", "#/compras/oc/nueva?proveedor=s1", <OrderEditorPage key="o" />, "Guardar", "Costo unitario"],
  ["stock entry", "#/inventario/agregar", <StockEntryPage key="i" />, "Agregar stock", "Costo unitario (sin IVA)"],
])(
  "entered again in a %s, a product adds to its quantity, and half a name nothing",
  async (_, address, page, save, price) => {
    const { calls } = fakeBackend({
      promotions: () => [],
      search_customers: () => [],
      search_products: () => [CABLE as ProductSummary],
      supplier: () => ({ uid: "s1", name: "Sur", payment_terms_days: 30 }) as never,
      warehouses: () => [{ uid: "b1", name: "Principal", is_default: true }] as WarehouseSummary[],
      product_inventory: () => ({ by_warehouse: [], awaited: [] }) as never,
    });
    location.hash = address;
    await draw(page, ["costos.ver"]);
    await settle();
    const enter = async (quantity: string) => {
      await type(field("Agregar producto o servicio"), "cable");
      await settle();
      await press("Enter");
      expect(document.activeElement).toBe(field("Cantidad de Cable"));
      await type(field("Cantidad de Cable"), quantity);
    };
    await enter("5");
    await enter("2");
    expect(document.body.textContent).toContain("5 + 2 = 7");
    await enter("3x");
    await type(field("Agregar producto o servicio"), "");
    expect([field("Cantidad de Cable").value, field("Cantidad de Cable").validity.valid]).toEqual(["3x", false]);
    await type(field("Cantidad de Cable"), "3");
    await type(field("Agregar producto o servicio"), "");
    expect(field("Cantidad de Cable").value).toBe("10");
    await type(field("Agregar producto o servicio"), "cab");
    await press("Enter", { ctrlKey: true });
    await settle();
    expect(field("Agregar producto o servicio").getAttribute("aria-invalid")).toBe("true");
    await type(field("Agregar producto o servicio"), "");
    await enter("4");
    await type(field("Agregar producto o servicio"), "");
    const dentedPrice = field(`${price} de Cable`);
    await type(dentedPrice, "5");
    await type(dentedPrice, "500"); // the others keep theirs
    await click(save);
    const { lines } = (calls.at(-1)![1] as never as Saved).input;
    expect(lines.map(line => line.qty_milli)).toEqual([10_000, 4_000]);
    const [others, dented] = lines.map(line => line.unit_price_minor ?? line.unit_cost_minor);
    expect([others === 500, dented]).toEqual([false, 500]);
  },
);

interface Saved {
  input: { lines: { qty_milli: number; unit_price_minor?: number; unit_cost_minor?: number }[] };
}
