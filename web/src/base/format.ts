import type { Some } from "./lists";
import { currencyDecimals } from "./parse";

// Every amount, quantity, rate and date of the page passes through here.
// Points between thousands, a comma before decimals.

const minus = (n: number) => (n < 0 ? "−" : "");

/** 10000 → 10.000 */
export const groupDigits = (n: number) => minus(n) + String(Math.abs(n)).replace(/\B(?=(\d{3})+$)/g, ".");

/** The whole number value ÷ 10^digits with at most `decimals` decimals, rounded half away from zero. */
function decimal(value: number, digits: number, decimals: number): string {
  const rounded = Math.round(Math.abs(value) / 10 ** (digits - decimals));
  const text = String(rounded).padStart(decimals + 1, "0");
  const cut = text.length - decimals;
  const fraction = text.slice(cut).replace(/0+$/, "");
  return (rounded ? minus(value) : "") + groupDigits(Number(text.slice(0, cut))) + (fraction && "," + fraction);
}

/** Pesos: 10000 → $10.000, and −$10.000 below zero. */
export const formatPesos = (amount: number) => `${minus(amount)}$${groupDigits(Math.abs(amount))}`;

const currencyFormats = new Map<string, Intl.NumberFormat>();
function currencyFormat(currency: string) {
  let format = currencyFormats.get(currency);
  if (!format) {
    const digits = currencyDecimals(currency);
    format = new Intl.NumberFormat("es-CL", {
      style: "currency",
      currency,
      minimumFractionDigits: digits,
      maximumFractionDigits: digits,
    });
    currencyFormats.set(currency, format);
  }
  return format;
}

/** An amount in minor units of its currency. */
export function formatMoney(amount: number, currency = "CLP"): string {
  if (Math.abs(amount) > Number.MAX_SAFE_INTEGER) return "Fuera de rango"; // its digits would be invented
  if (currency === "CLP") return formatPesos(amount);
  return minus(amount) + currencyFormat(currency).format(Math.abs(amount) / 10 ** currencyDecimals(currency));
}

/** Pesos for chart axes and tight places: $ 2,5 M. */
export function formatMoneyShort(amount: number): string {
  const size = Math.abs(amount);
  const sign = minus(amount);
  if (size >= 1e9) return `${sign}$\u00a0${decimal(size, 9, 1)}\u00a0mil\u00a0M`;
  if (size >= 1e6) return `${sign}$\u00a0${decimal(size, 6, 1)}\u00a0M`;
  if (size >= 1e4) return `${sign}$\u00a0${decimal(size, 3, 0)}\u00a0mil`;
  return formatPesos(amount);
}

/** value ÷ 10^digits with exactly `decimals` decimals: 400000, 4 and 1 → 40,0 */
export function formatFixed(value: number, digits: number, decimals: number) {
  const [whole, fraction = ""] = decimal(value, digits, decimals).split(",");
  return `${whole},${fraction.padEnd(decimals, "0")}`;
}

export const formatInt = (n: number) => decimal(n, 0, 0);
/** 1 producto, 2.500 productos */
export const plural = (count: number, one: string, many: string) => `${formatInt(count)} ${count === 1 ? one : many}`;
export const formatDays = (days: number) => plural(days, "día", "días");

/** Thousandths: 2500 → 2,5 */
export const formatQty = (milli: number) => decimal(milli, 3, 3);
export const pluralQty = (milli: number, one: string, many: string) =>
  `${formatQty(milli)} ${milli === 1000 ? one : many}`;
export const unitsText = (milli: number) => pluralQty(milli, "unidad", "unidades");

/** Parts per million: 125000 → 12,5 % */
export const formatPpm = (ppm: number, decimals = 1) => decimal(ppm, 4, decimals) + " %";

/** Pesos for one unit of another currency, from millionths: 950250000 → $ 950,25 */
export function formatRate(rate_e6: number): string {
  const [whole, fraction = ""] = decimal(rate_e6, 6, 6).split(",");
  return `$ ${whole},${fraction.padEnd(2, "0")}`;
}

export function formatBytes(n: number): string {
  if (n < 1024) return `${n} B`;
  const [size, unit] = n < 1024 ** 2 ? [n / 1024, "KB"] : [n / 1024 ** 2, "MB"];
  return `${size.toFixed(1).replace(".", ",")} ${unit}`;
}

/** 12345678-5 → 12.345.678-5, which stays as it is. */
export function formatRut(rut: string | null | undefined): string {
  if (!rut) return "—";
  const [body, check, ...more] = rut.replaceAll(".", "").split("-");
  return body && check && !more.length ? `${body.replace(/\B(?=(.{3})+$)/g, ".")}-${check}` : rut;
}

/** 2026-03-05, also with a time after it → 05-03-2026 */
export function formatDate(iso: string | null | undefined): string {
  if (!iso) return "—";
  const parts = iso.slice(0, 10).split("-");
  return parts.length === 3 ? parts.reverse().join("-") : iso;
}

let momentFormat: Intl.DateTimeFormat | undefined; // making one takes far longer than using it

/** A moment in this computer's time: 05-03-2026, 7:00 a. m. */
export function formatMoment(iso: string): string {
  const moment = Date.parse(iso);
  momentFormat ??= new Intl.DateTimeFormat("es-CL", { dateStyle: "medium", timeStyle: "short" });
  return Number.isNaN(moment) ? iso : momentFormat.format(moment);
}

/** The day of a moment in this computer's time. */
export const formatLocalDate = (iso: string) => formatDate(localIso(new Date(iso)));

/** A sentence of the program, with its dates written as all others are. */
export const formatDatesIn = (text: string) => text.replace(/\b\d{4}-\d\d-\d\d\b/g, formatDate);

const MONTH_NAMES = [
  "enero",
  "febrero",
  "marzo",
  "abril",
  "mayo",
  "junio",
  "julio",
  "agosto",
  "septiembre",
  "octubre",
  "noviembre",
  "diciembre",
];

export const MONTH_ABBREVIATIONS = MONTH_NAMES.map(name => name.slice(0, 3));

/** 2026-03 → marzo */
export const monthName = (month: string) => MONTH_NAMES[Number(month.slice(5, 7)) - 1] ?? "";

/** 2026-03 → mar, 2026-09 → sept */
export const formatMonthShort = (month: string) => monthName(month).slice(0, month.slice(5, 7) === "09" ? 4 : 3);

/** 2026-03-05 → 5 mar */
export const formatDayMonth = (iso: string) => `${Number(iso.slice(8, 10))} ${formatMonthShort(iso)}`;

/** 2026-03-05 → 5 de marzo */
export const formatDayOfMonth = (iso: string) => `${Number(iso.slice(8, 10))} de ${monthName(iso)}`;

/** 2026-03 → marzo 2026 */
export const formatMonth = (month: string) => `${monthName(month)} ${month.slice(0, 4)}`;

const two = (n: number) => String(n).padStart(2, "0");
export const localIso = (date: Date) => `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())}`;

export const todayIso = () => localIso(new Date());
export const currentMonth = () => todayIso().slice(0, 7);

// Days are counted in universal time, where each has 24 hours.
const dayNumber = (iso: string) => Date.parse(iso.slice(0, 10)) / 86_400_000;

export const addDays = (iso: string, days: number) =>
  new Date((dayNumber(iso) + days) * 86_400_000).toISOString().slice(0, 10);

/** While a date is untyped, it keeps its distance from the one that it depends on. */
export const proposedDate = (typed: string | null | undefined, from: string | null, days: number) =>
  typed === undefined ? from && addDays(from, days) : typed;

export const daysBetween = (from: string, to: string) => dayNumber(to) - dayNumber(from);

/** 2026-11 and 3 → 2027-02 */
export const addMonths = (month: string, months: number) =>
  new Date(Date.UTC(Number(month.slice(0, 4)), Number(month.slice(5, 7)) - 1 + months)).toISOString().slice(0, 7);

/** 2028-02 → 2028-02-29 */
export const lastDayOf = (month: string) => addDays(`${addMonths(month, 1)}-01`, -1);

/** The parts that exist, as one line. */
export const joined = (separator: string, ...parts: Some<string>) => parts.filter(Boolean).join(separator);
