import type { ColumnKind, ReportResult } from "../../base/api";
import { type Cell, writtenText } from "./cells";

export const reportFileName = ({ id, from, to, uses_period }: ReportResult, extension: string) =>
  `${id}_${uses_period ? `${from}_` : ""}${to}.${extension}`;

/** How many of a cell's units make one. */
export const SCALES: Partial<Record<ColumnKind, number>> = { qty: 1000, pct: 1_000_000, ratio: 100, fx: 100 };

/** As a Chilean spreadsheet reads it: a decimal comma and nothing between thousands; 19 % is 19. */
export function reportCellText(cell: Cell, kind: ColumnKind) {
  if (typeof cell !== "number") return writtenText(cell ?? "", kind);
  return String(kind === "pct" ? Math.round(cell / 100) / 100 : cell / (SCALES[kind] ?? 1)).replace(".", ",");
}

function field(cell: Cell, kind: ColumnKind) {
  let text = reportCellText(cell, kind);
  if (typeof cell === "string" && /^[=+\-@]/.test(text)) text = `'${text}`; // a name must not run as a formula
  return /[";\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}

export function buildReportCsv({ columns, rows, totals }: ReportResult) {
  const lines = [columns.map(column => column.label), ...rows, ...(totals ? [totals] : [])].map(
    row => `${columns.map(({ kind }, at) => field(row[at] ?? null, kind)).join(";")}\r\n`,
  );
  return new Blob(["\uFEFF", lines.join("")]);
}
