import { expect, test } from "vitest";
import type { RecurringItem } from "../../base/api";
import { dueText } from "./due";
import { monthlyTotal } from "./schedules";

test("a due date warns for a week", () => {
  const told = ["03-13", "03-14", "03-21", "03-22"].map(day =>
    Object.values(dueText(`2025-${day}`, "2025-03-14")).join(),
  );
  expect(told).toEqual(["Atrasado 1 día,danger", "Vence hoy,warning", "En 7 días,warning", "En 8 días,neutral"]);
});

test("recurring movements add up by the month, rounded once", () => {
  const item = (frequency: string, amount_minor: number, more = {}) =>
    ({ direction: "egreso", active: true, frequency, amount_minor, ...more }) as RecurringItem;
  const items = [
    item("semanal", 12_000),
    item("trimestral", 1),
    item("anual", 4),
    item("mensual", 9, { active: false }),
    item("bimestral", 10, { direction: "ingreso" }),
  ];
  expect([monthlyTotal(items, "egreso"), monthlyTotal(items, "ingreso")]).toEqual([52_001, 5]);
});
