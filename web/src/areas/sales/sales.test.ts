import { expect, test } from "vitest";
import documents from "../../../../tests/cases/random_documents.json";
import { documentTotals, lineAmounts } from "../../base";
import type { SaleDetail, SaleTerms } from "../../base/api";
import { fakeBackend } from "../../core/fake";
import { creditWarningText } from "./credit";
import { openDraft } from "./draft";
import { paymentTermsText, paymentText } from "./texts";

type Documents = [number | null, [number, number, number, boolean, number][], number[]][];

test("random documents add up as in the program", () => {
  for (const [rate, given, totals] of documents as Documents) {
    const lines = given.map(([qty_milli, unit_price_minor, discount_ppm, taxable]) => ({
      qty_milli,
      unit_price_minor,
      discount_ppm,
      taxable,
    }));
    expect(lines.map(line => lineAmounts(line).net)).toEqual(given.map(line => line[4]));
    expect(Object.values(documentTotals(lines, rate))).toEqual(totals);
  }
});

test("a sale on credit warns of what speaks against it", () => {
  const credit = { enabled: true, overdue_minor: 0, limit_minor: 1_000_000, debt_minor: 900_000 };
  expect(creditWarningText(credit, 100_000)).toBeNull();
  expect(creditWarningText(credit, 150_000)).toBe(
    "Ojo: con esta venta su deuda llega a $1.050.000 y su cupo es $1.000.000. Puedes seguir; es tu decisión.",
  );
  expect(creditWarningText({ ...credit, limit_minor: null, overdue_minor: 5000 }, 1)).toBe(
    "Ojo: tiene $5.000 vencidos. Puedes seguir; es tu decisión.",
  );
  expect(creditWarningText({ ...credit, enabled: false }, 1)).toMatch(/no tiene crédito habilitado/);
});

test("a draft is not opened without its customer, whom saving would take off it", async () => {
  const draft = { customer_uid: "ana", lines: [] as unknown } as SaleDetail;
  const customer = () => Promise.reject(new Error("No tienes permiso"));
  fakeBackend({ sale: () => draft, customer, promotions: () => [] });
  await expect(openDraft(false, "v1", {})).rejects.toThrow("No tienes permiso");
  expect((await openDraft(false, undefined, { cliente: "ana" })).draft.customer).toBeNull();
});

test("payment terms in one line", () => {
  const terms: SaleTerms = {
    payment: "",
    card: null,
    credit_days: null,
    due_date: null,
    bank: null,
    transfer_date: null,
    operation: null,
    references: [],
    receiver: null,
  };
  expect(paymentTermsText(terms)).toBeNull();
  expect(paymentTermsText({ ...terms, payment: "tarjeta", card: "credito", operation: "88" })).toBe(
    "Tarjeta de crédito · op. 88",
  );
  expect(paymentTermsText({ ...terms, payment: "transferencia", bank: "Banco Sur", transfer_date: "2025-03-12" })).toBe(
    "Transferencia · Banco Sur · el 12-03-2025",
  );
  expect(paymentTermsText({ ...terms, payment: "credito", credit_days: 30, due_date: "2025-04-09" })).toBe(
    "Crédito 30 días · vence 09-04-2025",
  );
});

test("the paper says how a sale was effected, whatever was agreed", () => {
  const agreed = {
    issue_date: "2026-03-01",
    terms: { payment: "credito", credit_days: 30, due_date: "2026-03-31" } as SaleTerms,
  };
  expect(paymentText(agreed)).toBe("Crédito 30 días · vence 31-03-2026");
  expect(paymentText({ ...agreed, payment_method: "Efectivo" })).toBe("Efectivo");
  expect(paymentText({ ...agreed, payment_method: "Crédito", due_date: "2026-03-11" })).toBe(
    "Crédito 10 días · vence 11-03-2026",
  );
});
