import { expect, test } from "vitest";
import type { ExpenseCategory, ExpenseInsights, RecurringItem } from "../../base/api";
import { drawnCases } from "../../base/drawn-cases";
import { type ExpenseFacts, expenseAnalysis } from "./analysis";
import { type BreakEvenPlan, DEFAULT_PLAN, planFigures } from "./plan";

interface Business extends Omit<ExpenseFacts, "payables"> {
  months: number;
  sees_sales: boolean;
  sees_payroll: boolean;
  categories: ExpenseCategory[];
  recurring: RecurringItem[];
}

test("the analysis equals the program's", async () => {
  for (const { input, result } of await drawnCases<Business, ExpenseInsights>("expense_analysis")) {
    const can = (right: string) =>
      right === "costos.ver" ? input.sees_sales : right === "ventas.ver" || input.sees_payroll;
    const facts = { ...input, payables: [] };
    expect(expenseAnalysis(facts, input.categories, input.recurring, 0, null, input.months, can)).toEqual(result);
  }
});

const facts = {
  today: "2025-03-14",
  sales: [{ date: "2025-02-10", net: 4_000_000, cost: 2_600_000 }],
  expenses: [{ date: "2025-02-10", category_id: 1, net: 1_000_000, total: 1_190_000 }],
  materials: [],
  payroll: [],
  payables: ["2024-01-01", "2025-04-13", "2025-04-14"].map(due_date => ({ due_date, pending_minor: 5 })),
};
const insights = expenseAnalysis(facts, [], [], 2_500_000, 190_000, 6, () => true);
const planned = (plan: Partial<BreakEvenPlan>) => planFigures({ ...DEFAULT_PLAN, ...plan }, insights);

test("what must be sold, by the month, week and day", () => {
  expect(insights.payables_30d_minor).toBe(10);
  expect(planned({ targetProfit: 500_000 })).toMatchObject({
    profit: 400_000,
    goal: {
      breakEven: 2_857_143,
      needed: 4_285_715,
      neededWithTax: 5_100_001,
      perWeek: 989_011,
      perDay: 164_836,
      salesCount: 2,
      gap: -285_715,
    },
    cushion: { goal: 3_000_000, missing: 500_000, months: 2.5 },
  });
  expect(planned({ marginPpm: -50_000 })).toMatchObject({ goal: null, projection: null, profit: -1_200_000 });
  expect(planned({ expenses: 0 })).toMatchObject({ goal: null, cushion: { months: null, missing: 0 } });
});

test("growth counts from the first month on", () => {
  expect(planned({ growthPpm: 100_000, expenseGrowthPpm: -500_000 }).projection!.slice(0, 2)).toEqual([
    { month: 1, sales: 4_400_000, profit: 1_040_000 },
    { month: 2, sales: 4_840_000, profit: 1_444_000 },
  ]);
});

test("a profit that is shared out whole loses no peso", () => {
  const amounts = (plan: Partial<BreakEvenPlan>) =>
    planned({ expenses: 399_999, ...plan }).split.parts.map(part => part.amount);
  expect(amounts({})).toEqual([200_001, 300_000, 100_000, 100_000, 300_000]);
  expect(amounts({ reserva: 0, retiro: 50 })).toEqual([0, 300_001, 100_000, 100_000, 500_000]);
  expect(amounts({ retiro: 20 })).toEqual([200_000, 300_000, 100_000, 100_000, 200_000]);
});
