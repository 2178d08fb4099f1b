import { counted, daysBetween } from "../../base";

/** How near a due date is, in words and colour. */
export function dueText(due: string, today: string): { text: string; tone: "danger" | "warning" | "neutral" } {
  const days = daysBetween(today, due);
  if (days < 0) return { text: `Atrasado ${counted(-days, "día", "días")}`, tone: "danger" };
  if (days === 0) return { text: "Vence hoy", tone: "warning" };
  return { text: `En ${counted(days, "día", "días")}`, tone: days <= 7 ? "warning" : "neutral" };
}
