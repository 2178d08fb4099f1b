import { addDays, addMonths } from "../../base";

const monthStart = (today: string, back: number) => `${addMonths(today.slice(0, 7), -back)}-01`;
const lastYear = (today: string) => Number(today.slice(0, 4)) - 1;

export const PERIODS = [
  { value: "mes", label: "Este mes", range: today => [monthStart(today, 0), today] },
  {
    value: "mes_anterior",
    label: "Mes anterior",
    range: today => [monthStart(today, 1), addDays(monthStart(today, 0), -1)],
  },
  { value: "3m", label: "Últimos 3 meses", range: today => [monthStart(today, 2), today] },
  { value: "12m", label: "Últimos 12 meses", range: today => [monthStart(today, 11), today] },
  { value: "anio", label: "Este año", range: today => [`${today.slice(0, 4)}-01-01`, today] },
  {
    value: "anio_anterior",
    label: "Año anterior",
    range: today => [`${lastYear(today)}-01-01`, `${lastYear(today)}-12-31`],
  },
  { value: "custom", label: "Elegir fechas", range: today => [monthStart(today, 0), today] },
] satisfies { value: string; label: string; range(today: string): [string, string] }[];

/** The period that an address names. Its own dates go before those of its preset. */
export function periodOf(query: Record<string, string>, today: string) {
  const preset = PERIODS.find(period => period.value === query.periodo) ?? PERIODS[0]!;
  const [from, to] = preset.range(today);
  return { preset: preset.value, from: query.desde || from, to: query.hasta || to };
}
