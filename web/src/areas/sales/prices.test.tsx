// @vitest-environment jsdom

import { act } from "react";
import { expect, test } from "vitest";
import type { BusinessProfile, ProductSummary } from "../../base/api";
import { fakeBackend } from "../../core/fake";
import { click, draw, field, labelled, press, settle, type } from "../../ui/testing";
import EditorRoute from "./editor";

const PAN = { uid: "p1", name: "Pan", kind: "servicio", sku: "P", taxable: true, price_minor: 1261 } as ProductSummary;

test("a shop's prices are typed with VAT until it chooses otherwise, and either way they are kept", async () => {
  const { calls } = fakeBackend({
    business: () => ({ tax_enabled: true, tax_rate_ppm: 190_000 }) as BusinessProfile,
    promotions: () => [],
    count_products: ({ filter }) => (filter?.view === "con_iva" ? 2 : 3),
    search_products: () => [{ ...PAN, gross_price_minor: 1500 }],
  });
  location.hash = "#/ventas/nueva";
  await draw(<EditorRoute />);
  await settle();
  await type(field("Agregar producto o servicio"), "pan");
  await settle();
  await press("Enter");
  const price = () => field("Precio unitario de Pan").value;
  const saved = async () => {
    await click("Guardar y continuar");
    const { unit_price_minor, gross_price_minor } = (calls.at(-1)![1] as never as Saved).input.lines[0]!;
    return [unit_price_minor, gross_price_minor];
  };
  expect(price()).toBe("$1.500");
  await act(async () => labelled("Precios sin IVA").click());
  expect(price()).toBe("$1.261");
  expect(await saved()).toEqual([1261, 1500]);

  await type(field("Precio unitario de Pan"), "1300");
  expect(await saved()).toEqual([1300, null]);
  await act(async () => labelled("Precios con IVA").click());
  await type(field("Precio unitario de Pan"), "5000");
  expect(document.body.textContent).toContain("$4.202 sin IVA");
  expect(await saved()).toEqual([4202, 5000]);
});

interface Saved {
  input: { lines: { unit_price_minor: number; gross_price_minor: number | null }[] };
}
