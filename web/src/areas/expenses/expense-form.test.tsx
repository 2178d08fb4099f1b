// @vitest-environment jsdom

import { act } from "react";
import { expect, test } from "vitest";
import type { DocPayment, ExpenseCategory, ExpenseDetail, ExpenseInput, MoneyAccount } from "../../base/api";
import { fakeBackend } from "../../core/fake";
import { click, draw, labelled, type } from "../../ui/testing";
import { ExpenseForm } from "./expense-form";

test("the next expense keeps the day, the method and the till of the last one, and nothing else", async () => {
  const accounts = ["Banco", "Caja chica", "Sueldos e impuestos"].map(
    name => ({ uid: name, name, kind: "banco", archived: false }) as MoneyAccount,
  );
  const sent: ExpenseInput[] = [];
  fakeBackend({
    expense_categories: () =>
      ["Otros", "Impuestos y contribuciones"].map((name, id) => ({ id, name }) as ExpenseCategory),
    recurring: () => [],
    money_accounts: () => accounts,
    register_expense: ({ input }) => {
      sent.push(input);
      const payments = input.paid_method ? [{ account: input.paid_account_uid ?? "Banco" } as DocPayment] : [];
      return { uid: "g", number: "GAS-000001", payments } as ExpenseDetail;
    },
  });
  await draw(<ExpenseForm category="Impuestos y contribuciones" onSaved={() => {}} onClose={() => {}} />, [
    "dinero.ver",
  ]);
  const choose = (label: string, value: string) =>
    act(async () => {
      const select = labelled(label) as unknown as HTMLSelectElement;
      select.value = value;
      select.dispatchEvent(new Event("change", { bubbles: true }));
    });
  const note = async () => {
    await type(labelled("¿En qué gastaste?"), "Multa");
    await type(labelled("Valor"), "1.490");
    await click("Guardar y anotar otro");
  };
  await type(labelled("Fecha del gasto"), "05-11-2026");
  await act(async () => document.querySelector<HTMLInputElement>("[type=checkbox]")!.click());
  await choose("Medio de pago", "Cheque");
  await choose("Sale de la cuenta", "Caja chica");
  await note();
  await choose("Sale de la cuenta", "Sueldos e impuestos");
  await note();
  await note();
  expect(
    sent.map(({ category_id, date, tax_included, paid_method, paid_account_uid }) => [
      category_id,
      date,
      tax_included,
      paid_method,
      paid_account_uid,
    ]),
  ).toEqual([
    [1, "2026-11-05", true, "Cheque", "Caja chica"],
    [1, "2026-11-05", false, "Cheque", "Sueldos e impuestos"],
    [1, "2026-11-05", false, "Cheque", null],
  ]);
});
