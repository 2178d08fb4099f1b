// @vitest-environment jsdom

import { act } from "react";
import { expect, test } from "vitest";
import type { BusinessProfile, ExpenseCategory, MatchSuggestion, StatementLine } from "../../base/api";
import { fakeBackend } from "../../core/fake";
import { click, draw } from "../../ui/testing";
import { ExpenseForm } from "../expenses/expense-form";
import { type Action, Classify } from "./classify";

test("a recurring payment is chosen beforehand, also behind last month's", async () => {
  fakeBackend({
    expense_categories: () => [{ id: 1, name: "Arriendo", group_name: "Local" }] as ExpenseCategory[],
    recurring: () => [],
  });
  const last = { action: "vincular", target_uid: "p", score: 30 } as MatchSuggestion;
  const rent = { action: "gasto", category_id: 1, recurring_id: 3, score: 29 } as MatchSuggestion;
  const line = { description: "ARRIENDO", amount_minor: -300_000, suggestions: [last, rent] } as StatementLine;
  let settled: Action | undefined;
  await draw(
    <Classify line={line} others={[]} busy={false} onSettle={action => (settled = action)} onClose={() => {}} />,
  );
  await click("Registrar gasto");
  expect(settled).toMatchObject({ kind: "gasto", category_id: 1, recurring_id: 3 });
});

test.each([
  [
    "from a bank line",
    <Classify
      key="bank"
      line={{ description: "LUZ", amount_minor: -11_900, suggestions: [] as MatchSuggestion[] } as StatementLine}
      others={[]}
      busy={false}
      onSettle={() => {}}
      onClose={() => {}}
    />,
  ],
  ["by hand", <ExpenseForm key="form" category={1} onSaved={() => {}} onClose={() => {}} />],
])("an expense with VAT that is noted %s says so when the business has no rate", async (_, screen) => {
  const business = { tax_enabled: true, tax_rate_ppm: null } as BusinessProfile;
  fakeBackend({
    business: () => business,
    expense_categories: () => [],
    recurring: () => [],
    money_accounts: () => [],
  });
  await draw(screen);
  expect(document.body.textContent).not.toContain("Falta tu tasa de IVA");
  await act(async () => document.querySelector<HTMLInputElement>("[type=checkbox]")!.click());
  expect(document.body.textContent).toContain("Falta tu tasa de IVA");
});
