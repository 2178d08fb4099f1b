import { expect, test } from "vitest";
import cases from "../../../../tests/cases/sii_types.json";
import { siiTypeOf } from "./kinds";

test("the kind that the user noted gives the type, as in the program", () => {
  for (const [kind, tax_minor, exempt_minor, type] of cases as [string, number, number, number | null][])
    expect(siiTypeOf(kind, { tax_minor, exempt_minor }), kind).toBe(type);
});
