// Every report is one plain table.
import { mulDiv, sumOf } from "../../base";
import type { ColumnKind, KpiTone, ReportResult } from "../../base/api";

export type Cell = number | string | null;
type Column = [key: string, label: string, kind?: ColumnKind];

export interface Request {
  from: string;
  to: string;
  group?: string | null;
}

/** a × b ÷ c; none when c is 0. */
export const scaled = (a: number, b: number, c: number) => (c === 0 ? null : mulDiv(a, b, c));
export const ratioPpm = (part: number, whole: number) => scaled(part, 1_000_000, whole);
export const truncatedPpm = (part: number, whole: number) =>
  whole === 0 ? null : Number((BigInt(part) * 1_000_000n) / BigInt(whole));

const amountOf = (cell: Cell | undefined) => (typeof cell === "number" ? cell : 0);

/** Columns and figures are pesos unless they say otherwise. */
export class Table {
  columns: ReportResult["columns"] = [];
  rows: Cell[][] = [];
  totals: Cell[] | null = null;
  links: (string | null)[] = [];
  kpis: ReportResult["kpis"] = [];
  notes: string[] = [];
  chart: ReportResult["chart"] = null;

  head(...columns: Column[]) {
    this.columns.push(...columns.map(([key, label, kind = "money"]) => ({ key, label, kind })));
  }

  add(row: Cell[], link: string | null = null) {
    this.rows.push(row);
    this.links.push(link);
  }

  #place(key: string) {
    return this.columns.findIndex(column => column.key === key);
  }

  #allRows() {
    return this.totals ? [...this.rows, this.totals] : this.rows;
  }

  sum(key: string) {
    return sumOf(this.rows, row => amountOf(row[this.#place(key)]));
  }

  /** The closing row: its first cell, the sums of the named columns, and nothing elsewhere. */
  total(first: string, ...keys: string[]) {
    this.totals = this.columns.map(({ key }) => (keys.includes(key) ? this.sum(key) : null));
    this.totals[0] = first;
    return this.totals;
  }

  /** One more column, worked out from two others in every row and in the closing one. */
  derive(column: Column, a: string, b: string, cell: (a: number, b: number) => Cell) {
    for (const row of this.#allRows()) row.push(cell(amountOf(row[this.#place(a)]), amountOf(row[this.#place(b)])));
    this.head(column);
  }

  addShare(key: string) {
    this.derive(["part", "Participación", "pct"], key, key, part => ratioPpm(part, this.sum(key)));
  }

  drop(key: string) {
    const place = this.#place(key);
    if (place >= 0) for (const row of [this.columns, ...this.#allRows()]) row.splice(place, 1);
  }

  figure(label: string, value: number, kind: ColumnKind = "money", tone: KpiTone | null = null) {
    this.kpis.push({ label, value, kind, tone });
  }

  /** The first column names the bars. */
  plot(...keys: string[]) {
    this.chart = { label: 0, series: keys.map(key => this.#place(key)) };
  }
}

export type Builders = Record<string, (table: Table, request: Request) => void>;
