// @vitest-environment jsdom

import { expect, test } from "vitest";
import type { PurchaseDetail } from "../../base/api";
import { draw } from "../../ui/testing";
import { PaidBeyond } from "./kept-payments";

const QUESTION = /¿El proveedor te devolvió (?:también los otros )?(\$[\d.]+)\? Anotar la devolución/;

test.each([
  ["nothing yet", 9520, [], "$9.520", /^¿El/],
  ["a part", 9000, [520], "$9.000", /^El proveedor te devolvió \$520 el 13-11-2026\. ¿El/],
  ["all of it", 0, [9520], undefined, /^El proveedor te devolvió \$9\.520 el 13-11-2026\. $/],
  ["a part, and the rest paid another purchase", 0, [520], undefined, /\$9\.000 de más ya te los devolvió o los/],
] as const)("of what a supplier was paid too much came back: %s", async (_, left_minor, back, asked, told) => {
  const payments = [{ amount_minor: 95_200, date: "2026-11-10", account_uid: "b" }] as PurchaseDetail["payments"];
  const given_back = [
    { date: "2026-10-01", amount_minor: 9520 }, // of an earlier purchase
    ...back.map(amount_minor => ({ date: "2026-11-13", amount_minor })),
  ];
  const purchase = { number: "COM-000002", payments, paid_minor: 85_680, beyond: { left_minor, given_back } };
  await draw(<PaidBeyond document="compra" party="s1" of={purchase} />, ["dinero.registrar"]);
  const text = document.querySelector(".paid-beyond")!.textContent!;
  expect(QUESTION.exec(text)?.[1]).toBe(asked);
  expect(text).toMatch(told);
});
