import { expect, test } from "vitest";
import type { AccountKind, MoneyAccount } from "../../base/api";
import { automaticAccount } from "./accounts";

test("a payment without an account names the one that the program will take", () => {
  const accounts = (kinds: string) =>
    kinds
      .split(" ")
      .map(
        kind =>
          ({ kind: kind.replace("*", "") as AccountKind, name: kind, archived: kind.endsWith("*") }) as MoneyAccount,
      );
  const taken = (kinds: string, method: string) => automaticAccount(accounts(kinds), method)?.name;
  expect(taken("caja billetera banco", "Efectivo")).toBe("caja");
  expect(taken("caja* banco billetera", "efectivo")).toBe("billetera");
  expect(taken("caja billetera banco", "Tarjeta de débito")).toBe("banco");
  expect(taken("caja billetera banco*", "Cheque")).toBe("billetera");
  expect(taken("caja*", "Cheque")).toBe(undefined);
  const outside = { kind: "banco", name: "Sueldos e Impuestos", archived: false } as MoneyAccount;
  expect(automaticAccount([outside, ...accounts("caja")], "Cheque")?.name).toBe("caja");
});
