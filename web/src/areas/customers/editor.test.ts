import { expect, test } from "vitest";
import { formOf, inputOf } from "./editor";

test("only a customer with credit has terms, and his days are a number", () => {
  const form = {
    ...formOf(undefined, "Ana"),
    credit_enabled: true,
    days: " 45 ",
    credit_limit: 5000,
    credit_conditions: "paga los 5",
  };
  expect(inputOf(form)).toMatchObject({
    name: "Ana",
    payment_terms_days: 45,
    credit_limit_minor: 5000,
    credit_conditions: "paga los 5",
  });
  expect(inputOf({ ...form, days: "" }).payment_terms_days).toBe(0);
  expect(() => inputOf({ ...form, days: "30d" })).toThrow("Los días de crédito deben ser un número entre 0 y 365.");
  expect(inputOf({ ...form, days: "30d", credit_enabled: false })).toMatchObject({
    payment_terms_days: 0,
    credit_limit_minor: null,
    credit_conditions: null,
  });
});
