// @vitest-environment jsdom

import { expect, test } from "vitest";
import type { SaleDetail } from "../../base/api";
import { fakeBackend } from "../../core/fake";
import { click, draw } from "../../ui/testing";
import { MarkDocumentedDialog } from "./dialogs";

test("an old sale is documented on its own day, and stays in that month's return", async () => {
  const sale = { uid: "v1", number: "VEN-000001", issue_date: "2025-03-10" } as SaleDetail;
  const { calls } = fakeBackend({ mark_documented: () => sale });
  await draw(<MarkDocumentedDialog sale={sale} onDone={() => {}} onClose={() => {}} />);
  await click("Guardar");
  expect(calls).toMatchObject([["mark_documented", { reference: { issue_date: "2025-03-10" } }]]);
});
