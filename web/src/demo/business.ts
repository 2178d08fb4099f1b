import { daysBetween, formatDate, plainDecimal } from "../base";
import type { BusinessProfile, ExchangeRateRow } from "../base/api";
import { change, found, type Operations, refuse, sorted, text } from "./operation";
import { ruleValue } from "./rules";
import { withCheckDigit } from "./rut";
import { now, numbering, part } from "./state";

const VAT = ruleValue("IVA_TASA_GENERAL_PPM")!;

export const business = part(() => ({
  profile: {
    name: "Ferretería El Clavo Imaginario",
    profile: "empresa",
    rut: withCheckDigit(76_000_123),
    legal_name: "Comercial El Clavo Imaginario SpA",
    activity: "Venta de artículos de ferretería",
    address: "Avenida del Ejemplo 1234, Santiago",
    phone: "+56 2 2000 0000",
    email: "contacto@example.com",
    documentation_reminder: true,
    tax_enabled: true,
    tax_rate_ppm: VAT.value,
    tax_rule_source: VAT.source,
    tax_rate_user_ppm: null,
    prices_with_vat: null,
    logo: null,
    accent: null,
  } as BusinessProfile,
  rates: [] as ExchangeRateRow[],
}));

export const lacksVatRate = () => business.profile.tax_enabled && business.profile.tax_rate_ppm === null;
/** Null when the business charges none. */
export const vatRate = () => (business.profile.tax_enabled ? business.profile.tax_rate_ppm : null);

const CURRENCIES = [
  { code: "CLP", name: "Peso chileno", decimals: 0, symbol: "$" },
  { code: "USD", name: "Dólar estadounidense", decimals: 2, symbol: "US$" },
  { code: "EUR", name: "Euro", decimals: 2, symbol: "€" },
  { code: "CNY", name: "Yuan chino", decimals: 2, symbol: "CN¥" },
];

const ratesOf = (currency: string) =>
  sorted(
    business.rates.filter(rate => rate.currency_code === currency),
    rate => rate.rate_date,
  ).reverse();

type KnownRate = Pick<ExchangeRateRow, "currency_code" | "rate_date" | "rate_e6">;
/** Where rates are noted. Imports add theirs. */
export const rateSources: ((butImport?: string) => KnownRate[])[] = [() => business.rates];

/** One of them is a slip: rates do not move that far while an import is on its way. */
export const areFarApart = (one_e6: number, other_e6: number) =>
  Math.max(one_e6, other_e6) * 4 > Math.min(one_e6, other_e6) * 5;

/** Asks about a rate that lies far from the one known for the nearest day. */
export function requireLikelyRate(currency: string, date: string, rate_e6: number, butImport?: string) {
  const away = (rate: KnownRate) => Math.abs(daysBetween(rate.rate_date, date));
  const [known] = rateSources
    .flatMap(rates => rates(butImport))
    .filter(rate => rate.currency_code === currency)
    .sort((one, other) => away(one) - away(other));
  if (!known || !areFarApart(rate_e6, known.rate_e6)) return;
  const [typed, noted] = [rate_e6, known.rate_e6].map(rate => plainDecimal(rate, 6));
  refuse(
    `Escribiste ${typed} pesos por 1 ${currency}, y el ${formatDate(known.rate_date)} anotaste ${noted}.`,
    "por_confirmar",
  );
}

function sequenceRow(format: (typeof numbering.formats)[number]) {
  const last_used = numbering.last[format.doc_type] ?? 0;
  return { ...format, last_used, next_number: last_used + 1 };
}

export const businessOperations = {
  business: () => business.profile,
  set_business_logo: change(
    ({ logo }) => (logo ? "negocio.logo" : "negocio.logo_quitar"),
    ({ logo }) => {
      if (logo && !/^data:image\/(png|jpeg|webp);base64,[\w+/=]+$/.test(logo))
        refuse("El logo debe ser una imagen PNG, JPG o WebP.");
      if (logo && logo.length > 560_000) refuse("El logo es demasiado grande (máximo 400 KB).");
      return Object.assign(business.profile, { logo: logo || null });
    },
  ),

  sequences: () => numbering.formats.map(sequenceRow),
  update_sequence: change("numeracion.editar", ({ docType, nextNumber, width, ...args }) => {
    const format =
      numbering.formats.find(one => one.doc_type === docType) ??
      refuse("Tipo de documento desconocido.", "no_encontrado");
    const prefix = args.prefix.trim().toUpperCase();
    const { last_used } = sequenceRow(format);
    if (!/^[A-Z0-9]{1,6}$/.test(prefix)) refuse("El prefijo debe tener de 1 a 6 letras o números, sin tildes.");
    if (width < 3 || width > 12) refuse("El largo del número debe estar entre 3 y 12 dígitos.");
    if (nextNumber <= last_used) refuse(`El siguiente número debe ser mayor que ${last_used}, el último ya usado.`);
    if (nextNumber >= 10 ** width) refuse("El siguiente número no cabe en el largo elegido.");
    numbering.last[docType] = nextNumber - 1;
    return sequenceRow(Object.assign(format, { prefix, width }));
  }),

  currencies: () =>
    CURRENCIES.map(currency => {
      const [last] = ratesOf(currency.code);
      return { ...currency, last_rate_e6: last?.rate_e6 ?? null, last_rate_date: last?.rate_date ?? null };
    }),
  rates: ({ currency }) => ratesOf(currency),
  set_rate: change("moneda.tasa", ({ currency, date, rateE6, note, confirmed }) => {
    found(
      CURRENCIES.find(one => one.code === currency),
      "esa moneda",
    );
    if (currency === "CLP") refuse("El peso chileno es la moneda base: no lleva tipo de cambio.");
    if (rateE6 <= 0) refuse("El tipo de cambio debe ser mayor que cero.");
    if (!confirmed) requireLikelyRate(currency, date, rateE6);
    business.rates = business.rates.filter(rate => rate.currency_code !== currency || rate.rate_date !== date);
    business.rates.push({
      currency_code: currency,
      rate_date: date,
      rate_e6: rateE6,
      note: text(note),
      created_at: now(),
    });
    return null;
  }),

  create_backup: () =>
    refuse(
      "En la demostración no se crean respaldos. En el programa instalado quedan cifrados en tu computador.",
      "demo",
    ),
  restore_backup: () => refuse("En la demostración no se restauran respaldos.", "demo"),
} satisfies Operations;
