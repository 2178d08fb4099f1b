import type { ColumnKind, ReportResult } from "../../base/api";
import { type Cell, writtenText } from "./cells";

/** A balance sheet is of one day, the last of its period. */
export const isOfPeriod = ({ id, uses_period }: ReportResult) => uses_period && id !== "balance_general";

export const reportFileName = (report: ReportResult, extension: string) =>
  `${report.id}_${isOfPeriod(report) ? `${report.from}_` : ""}${report.to}.${extension}`;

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
