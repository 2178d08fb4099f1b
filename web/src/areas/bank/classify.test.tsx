// @vitest-environment jsdom

import { expect, test } from "vitest";
import type { ExpenseCategory, MatchSuggestion, StatementLine } from "../../base/api";
import { fakeBackend } from "../../core/fake";
import { click, draw } from "../../ui/testing";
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
