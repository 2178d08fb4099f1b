import { daysBetween, formatDays } from "../../base";

/** How near a due date is, in words and colour. */
export function dueText(due: string, today: string): { text: string; tone: "danger" | "warning" | "neutral" } {
  const days = daysBetween(today, due);
  if (days < 0) return { text: `Atrasado ${formatDays(-days)}`, tone: "danger" };
  if (days === 0) return { text: "Vence hoy", tone: "warning" };
  return { text: `En ${formatDays(days)}`, tone: days <= 7 ? "warning" : "neutral" };
}
