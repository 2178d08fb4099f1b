import type { BusinessProfile, ExchangeRateRow } from "../base/api";
import { change, found, type Operations, refuse, required, sorted, text, within } from "./operation";
import { ruleValue } from "./rules";
import { readRut, withCheckDigit } from "./rut";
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

function sequenceRow(format: (typeof numbering.formats)[number]) {
  const last_used = numbering.last[format.doc_type] ?? 0;
  return { ...format, last_used, next_number: last_used + 1 };
}

export const businessOperations = {
  business: () => business.profile,
  update_business: change("negocio.editar", ({ patch }) => {
    if (typeof patch.name === "string") required(patch.name, "El nombre del negocio no puede quedar vacío.", "nombre");
    if (text(patch.rut) && !readRut(patch.rut!)) refuse("El RUT del negocio no es válido.", "rut");
    if (!within(patch.tax_rate_user_ppm, 0, 999_999)) refuse("La tasa debe estar entre 0 % y 100 %.");
    for (const [key, value] of Object.entries(patch))
      if (value !== null && value !== undefined)
        Object.assign(business.profile, { [key]: typeof value === "string" ? text(value) : value });
    business.profile.tax_rate_user_ppm ||= null; // a rate of 0 is none
    return business.profile;
  }),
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
  set_rate: change("moneda.tasa", ({ currency, date, rateE6, note }) => {
    found(
      CURRENCIES.find(one => one.code === currency),
      "esa moneda",
    );
    if (currency === "CLP") refuse("El peso chileno es la moneda base: no lleva tipo de cambio.");
    if (rateE6 <= 0) refuse("El tipo de cambio debe ser mayor que cero.");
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
