// What a user types, read into whole numbers. Null means that the text says no number; the screen tells him.
import { mulDiv } from "./arithmetic";

export const currencyDecimals = (currency: string) => (currency === "CLP" ? 0 : 2);

/** The figure stays when its currency changes: US$180,00 becomes $180, never $18.000. */
export const sameFigure = (amount_minor: number, from: string, to: string) =>
  mulDiv(amount_minor, 10 ** currencyDecimals(to), 10 ** currencyDecimals(from));

/**
 * "12.5" × 10^decimals, rounded half away from zero, without ever passing through a binary fraction.
 * "12." is 12: whoever is about to type 12,5 should not see his total vanish meanwhile.
 */
function scaled(text: string, decimals: number): number | null {
  const match = /^(-?)(\d+)(?:\.(\d*))?$/.exec(text);
  if (!match) return null;
  const [, sign, whole = "", fraction = ""] = match;
  const digits = BigInt(whole + fraction.padEnd(decimals, "0").slice(0, decimals));
  const value = Number(digits) + (Number(fraction[decimals] ?? 0) >= 5 ? 1 : 0);
  if (value > Number.MAX_SAFE_INTEGER) return null;
  return sign && value ? -value : value;
}

/**
 * Points stand between thousands and a comma before decimals. A single point that three digits do not follow
 * can only be a decimal mark: 951.34 is not 95.134. So is one after a leading 0.
 */
function decimalPoint(text: string) {
  const [whole, fraction, ...more] = text.split(".");
  const isMark = fraction && more.length === 0 && (/^-?0*$/.test(whole!) || !/^\d{3}(?!\d)/.test(fraction));
  return (isMark ? `${whole}.${fraction}` : text.replaceAll(".", "")).replace(",", ".");
}

const figuresOf = (amount: string) => amount.replace(/\$|\s|[A-Z]{3}/g, "").replace("−", "-");

/** "1,200" is one peso to some and twelve hundred to others. */
export const isDoubtfulAmount = (text: string) => /^-?[1-9]\d{0,2},\d{3}$/.test(figuresOf(text));

/** An amount in minor units of its currency. */
export const parseMoney = (text: string, currency = "CLP") =>
  isDoubtfulAmount(text) ? null : scaled(decimalPoint(figuresOf(text)), currencyDecimals(currency));

/** Whether it says more than the currency's smallest coin. */
export const isFinerThan = (currency: string, text: string) =>
  /[1-9]/.test(decimalPoint(figuresOf(text)).split(".")[1]?.slice(currencyDecimals(currency)) ?? "");

/** A number without a sign and with at most so many decimals, as a whole number of its last place. */
export function parseDecimal(text: string, decimals: number): number | null {
  const plain = decimalPoint(text.trim());
  return new RegExp(`^\\d+(\\.\\d{0,${decimals}})?$`).test(plain) ? scaled(plain, decimals) : null;
}

/** Days, pieces, minutes. */
export const parseWhole = (text: string) => parseDecimal(text, 0);

/** A quantity in thousandths. */
export const parseQty = (text: string) => parseDecimal(text, 3);

/** A percentage in parts per million, of either sign. Points are always decimal marks here. */
export const parseSignedPercent = (text: string) => scaled(text.replace("%", "").trim().replace(",", "."), 4);

/** One from 0 to 100. */
export function parsePercent(text: string): number | null {
  const ppm = text.includes("-") ? null : parseSignedPercent(text);
  return ppm !== null && ppm <= 1_000_000 ? ppm : null;
}

/** A factor near 1, in millionths. Points are always decimal marks here: 1.008 is no thousand. */
export function parseFactor(text: string): number | null {
  const plain = text.trim().replace(",", ".");
  return /^\d+(\.\d{0,6})?$/.test(plain) ? scaled(plain, 6) : null;
}

/** Pesos for one unit of another currency, in millionths. */
export function parseRate(text: string): number | null {
  const plain = decimalPoint(text.trim());
  return /^\d+(\.\d{1,6})?$/.test(plain) ? scaled(plain, 6) : null;
}

/** The whole number value ÷ 10^decimals as one types it: 1234500 with 3 decimals is 1234,5. */
export function plainDecimal(value: number, decimals: number): string {
  const digits = String(Math.abs(value)).padStart(decimals + 1, "0");
  const cut = digits.length - decimals;
  const fraction = digits.slice(cut).replace(/0+$/, "");
  return (value < 0 ? "-" : "") + digits.slice(0, cut) + (fraction && "," + fraction);
}

/** 5-3-2026, 5/3/26, 5.3 (of this year), 05032026 or 2026-03-05, when the calendar has that day. */
export function parseDate(text: string): string | null {
  const typed = text.trim();
  const iso = /^(\d{4})-(\d{1,2})-(\d{1,2})$/.exec(typed);
  const parts = iso
    ? iso.slice(1).reverse()
    : (
        /^(\d{2})(\d{2})(\d{4})$/.exec(typed) ?? /^(\d{1,2})[-/. ](\d{1,2})(?:[-/. ](\d{4}|\d{2}))?$/.exec(typed)
      )?.slice(1);
  if (!parts) return null;
  const [day, month, year = String(new Date().getFullYear())] = parts;
  const date = [year.padStart(4, "20"), month!.padStart(2, "0"), day!.padStart(2, "0")].join("-");
  const time = Date.parse(date);
  return !Number.isNaN(time) && new Date(time).toISOString().startsWith(date) ? date : null;
}

/** 3-2026 */
export const parseMonth = (text: string) => parseDate(`1-${text.trim()}`)?.slice(0, 7) ?? null;

/** 2026-03, as a route names a month. */
export const isMonth = (text: string | undefined): text is string => /^\d{4}-(0[1-9]|1[0-2])$/.test(text ?? "");

/** Lower case, without accents, single blanks: what searches compare. */
export const normalizeText = (text: string) =>
  text
    .toLowerCase()
    .normalize("NFD")
    .replace(/[\u0300-\u036f]/g, "")
    .replace(/\s+/g, " ")
    .trim();
