import { expect, test } from "vitest";
import { shipmentPresetFromCustomer } from "./shipment";

test("a shipment goes to the person, or to the company's contact", () => {
  const to = (kind: "persona" | "empresa", name: string, contact_name: string | null = null) => {
    const { first_name, last_name } = shipmentPresetFromCustomer({
      kind,
      name,
      contact_name,
      phone: null,
      address: null,
      commune: null,
      city: null,
      region: null,
    });
    return [first_name, last_name];
  };
  expect(to("persona", "Ana Soto Díaz")).toEqual(["Ana", "Soto Díaz"]);
  expect(to("persona", "Ana")).toEqual(["Ana", null]);
  expect(to("empresa", "Robles SpA", "María José Pérez")).toEqual(["María", "José Pérez"]);
  expect(to("empresa", "Robles SpA", "María")).toEqual(["María", "Robles SpA"]);
  expect(to("empresa", "Robles SpA")).toEqual([null, "Robles SpA"]);
  expect(shipmentPresetFromCustomer(null)).toEqual({});
});
