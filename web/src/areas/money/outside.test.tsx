// @vitest-environment jsdom

import { expect, test } from "vitest";
import type { MoneyAccount } from "../../base/api";
import { draw, labelled, type } from "../../ui/testing";
import { AccountForm } from "./account-form";
import { TransferDialog } from "./transfer-dialog";

const accounts = (...names: string[]) =>
  names.map(name => ({ uid: name, kind: name === "Caja" ? "caja" : "banco", name }) as MoneyAccount);
const nothing = { onSaved() {}, onClose() {} };

test.each([
  [[], "Banco", ""],
  [[], " retiros del DUEÑO ", "no lo suma"],
  [["Ahorro"], "Sueldos e impuestos", "no lo suma"],
  [["Ahorro"], "Ahorros", ""],
  [["Retiros del dueño"], "Proveedores del exterior", ""],
  [["Retiros del dueño"], "Retiros", "«Disponible» lo suma"],
])("the form of %j says what the name «%s» does to its money", async (stored, typed, said) => {
  await draw(<AccountForm account={accounts(...stored)[0]} {...nothing} />);
  expect(document.body.textContent).not.toContain("«Disponible»");
  await type(labelled("Nombre"), typed);
  const text = document.body.textContent!;
  expect(said ? text.includes(said) : !text.includes("«Disponible»")).toBe(true);
});

test("money leaves the business only where its owner says so", async () => {
  await draw(<TransferDialog accounts={accounts("Caja", "Retiros del dueño", "Banco")} {...nothing} />);
  expect(labelled("Hacia").value).toBe("Banco");
});
