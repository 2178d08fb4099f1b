// @vitest-environment jsdom

import { act } from "react";
import { expect, test } from "vitest";
import type { MoneyAccount } from "../../base/api";
import { fakeBackend } from "../../core/fake";
import { click, draw, labelled, settle, type } from "../../ui/testing";
import { TransferDialog } from "./transfer-dialog";

test("what is paid to staff and treasury is chosen and brings its amount, unless one was typed", async () => {
  const bank = { uid: "b", kind: "banco", name: "Banco", balance_minor: 5_000_000, archived: false } as MoneyAccount;
  const sent: unknown[] = [];
  fakeBackend({
    pending_duties: () => [
      { label: "F29 noviembre 2026", amount_minor: 458_867 },
      { label: "Previred noviembre 2026", amount_minor: 535_462 },
      { label: "Anticipo diciembre 2026", amount_minor: 0 },
    ],
    settled_months: () => ({ closed: [], declared: [], late: [], imported: [] }),
    transfer_money: ({ input }) => {
      sent.push([input.amount_minor, input.notes]);
      return [bank];
    },
  });
  const given = { accounts: [bank], outside: "Sueldos e impuestos", incoming: false, amount: null, note: "" };
  await draw(<TransferDialog {...given} date="2026-12-27" onSaved={() => {}} onClose={() => {}} />);
  await settle();
  const amount = () => labelled("Monto").value;
  const choose = (label: string) =>
    act(async () => {
      const select = labelled("¿Qué pagas?") as unknown as HTMLSelectElement;
      select.value = label;
      select.dispatchEvent(new Event("change", { bubbles: true }));
    });
  for (const [label, shown] of [
    ["F29 noviembre 2026", "$458.867"],
    ["Otra cosa", "$458.867"],
    ["Previred noviembre 2026", "$535.462"],
    ["Anticipo diciembre 2026", ""],
  ] as const) {
    await choose(label);
    expect(amount()).toBe(shown);
  }
  await type(labelled("Monto"), "504754");
  await choose("");
  await click("Traspasar");
  expect(document.body.textContent).toContain("Elige qué pagas.");
  await choose("F29 noviembre 2026");
  await type(labelled("Nota (opcional)"), "con multa");
  await click("Traspasar");
  await settle();
  expect(sent).toEqual([[504_754, "F29 noviembre 2026 · con multa"]]);
});
