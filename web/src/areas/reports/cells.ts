import { formatDate, formatFixed, formatInt, formatMoney, formatQty, formatRut, MONTH_ABBREVIATIONS } from "../../base";
import type { ColumnKind, ReportResult } from "../../base/api";

export type Cell = ReportResult["rows"][number][number];

export const percentText = (ppm: number | null) => (ppm === null ? "—" : `${formatFixed(ppm, 4, 1)} %`);
export const changeText = (ppm: number) => `${ppm >= 0 ? "▲" : "▼"} ${percentText(Math.abs(ppm))}`;

/** 2025-09 → sep-2025 */
function monthText(text: string) {
  const name = /^\d{4}-\d\d$/.test(text) && MONTH_ABBREVIATIONS[Number(text.slice(5)) - 1];
  return name ? `${name}-${text.slice(0, 4)}` : text;
}

export const isDate = (text: string, kind: ColumnKind) => kind === "date" && /^\d{4}-\d\d-\d\d$/.test(text);

/** A text cell as people write it. "Total" may stand in a column of any kind. */
export const writtenText = (text: string, kind: ColumnKind) =>
  isDate(text, kind) ? formatDate(text) : kind === "month" ? monthText(text) : text;

const NUMBERS: Partial<Record<ColumnKind, (value: number) => string>> = {
  int: formatInt,
  money: formatMoney,
  qty: formatQty,
  pct: percentText,
  ratio: value => formatFixed(value, 2, 2),
  fx: value => formatFixed(value, 2, 2),
  days: value => `${formatInt(value)} d`,
};

export const isNumeric = (kind: ColumnKind) => kind in NUMBERS;

/** The statements have their sums among their rows: this tells which those are. */
export const IS_SUM: Record<string, ((cells: Cell[]) => boolean) | undefined> = {
  estado_resultados: ([concept]) => !String(concept).startsWith(" "),
  balance_general: ([, account]) => !/^\d/.test(String(account)),
};

/** How many columns a report shows once for all rows in which they say the same: an entry's date, document and text. */
export const ONCE: Record<string, number | undefined> = { libro_diario: 3 };

export function reportCellDisplay(cell: Cell, kind: ColumnKind) {
  if (cell === null || cell === "") return "—";
  if (typeof cell === "number") return (NUMBERS[kind] ?? formatInt)(cell);
  return kind === "rut" ? formatRut(cell) : writtenText(cell, kind);
}
