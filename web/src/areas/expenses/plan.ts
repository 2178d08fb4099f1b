// How much must be sold, where that leads in a year, and what to do with what is left.
import { atRate, mulDiv, sumOf } from "../../base";
import type { ExpenseInsights } from "../../base/api";
import { salesToCover } from "./analysis";

const DESTINATIONS = [
  { key: "reserva", label: "Reserva (colchón)", hint: "Para meses malos o imprevistos" },
  { key: "reinvertir", label: "Reinvertir en el negocio", hint: "Stock, equipos, crecer en lo mismo" },
  { key: "publicidad", label: "Publicidad", hint: "Para vender más" },
  { key: "inversiones", label: "Inversiones fuera del negocio", hint: "Acciones, otro proyecto" },
  { key: "retiro", label: "Retiro del dueño", hint: "Lo que te pagas a ti" },
] as const;

export const DEFAULT_PLAN = {
  /** These two are simulated; null takes the business's own figure. */
  expenses: null as number | null,
  marginPpm: null as number | null,
  targetProfit: 0,
  daysOpen: 26,
  growthPpm: 0,
  expenseGrowthPpm: 0,
  cushionMonths: 3,
  /** Percents of the profit. */
  reserva: 20,
  reinvertir: 30,
  publicidad: 10,
  inversiones: 10,
  retiro: 30,
};
export type BreakEvenPlan = typeof DEFAULT_PLAN;

function salesGoal(plan: BreakEvenPlan, insights: ExpenseInsights, expenses: number, margin: number | null) {
  const breakEven = salesToCover(expenses, margin);
  const needed = salesToCover(expenses + Math.max(0, plan.targetProfit), margin);
  if (breakEven === null || !needed) return null;
  const { avg_sales_minor: sales, avg_ticket_minor: ticket } = insights;
  return {
    breakEven,
    needed,
    neededWithTax: needed + atRate(needed, insights.tax_ppm ?? 0),
    perWeek: mulDiv(needed, 12, 52),
    perDay: Math.ceil(needed / Math.max(1, plan.daysOpen)),
    salesCount: ticket ? Math.ceil(needed / ticket) : null,
    coveragePpm: breakEven ? mulDiv(sales, 1_000_000, breakEven) : null,
    gap: sales - needed,
  };
}

/** The first month already carries one month of growth. */
function twelveMonths(plan: BreakEvenPlan, sales: number, expenses: number, margin: number) {
  return Array.from({ length: 12 }, (_, index) => {
    sales = atRate(sales, 1_000_000 + plan.growthPpm);
    expenses = atRate(expenses, 1_000_000 + plan.expenseGrowthPpm);
    return { month: index + 1, sales, profit: atRate(sales, margin) - expenses };
  });
}

/** When all of it is shared out, the pesos that rounding leaves go to the first destination that gets any. */
function splitProfit(plan: BreakEvenPlan, profit: number) {
  const whole = Math.max(0, profit);
  const parts = DESTINATIONS.map(each => ({ ...each, amount: Math.floor((whole * plan[each.key]) / 100) }));
  const percent = sumOf(DESTINATIONS, ({ key }) => plan[key]);
  if (percent === 100) parts.find(({ key }) => plan[key] > 0)!.amount += whole - sumOf(parts, part => part.amount);
  return { parts, percent };
}

export function planFigures(plan: BreakEvenPlan, insights: ExpenseInsights) {
  const expenses = plan.expenses ?? insights.avg_expenses_minor;
  const margin = plan.marginPpm ?? insights.margin_ppm;
  const profit = margin === null ? insights.avg_profit_minor : atRate(insights.avg_sales_minor, margin) - expenses;
  const cash = Math.max(0, insights.cash_minor);
  const goal = expenses * plan.cushionMonths;
  return {
    expenses,
    margin,
    profit,
    goal: salesGoal(plan, insights, expenses, margin),
    projection: margin !== null && margin > 0 ? twelveMonths(plan, insights.avg_sales_minor, expenses, margin) : null,
    split: splitProfit(plan, profit),
    cushion: { goal, missing: Math.max(0, goal - cash), months: expenses > 0 ? cash / expenses : null },
  };
}
export type PlanFigures = ReturnType<typeof planFigures>;
