import { normalizeText } from "../../base";
import type { SaleDetail } from "../../base/api";
import { EXEMPT_TYPES } from "../../base/tables";

const [TAXED, OTHERS] = [
  ["Factura", "Boleta"],
  ["Guía de despacho", "Otro"],
];

/** What the tax authority's own systems issue; stored as these texts. */
export const TAX_DOCUMENT_KINDS = [...TAXED, "Factura exenta", ...OTHERS];

/** What a sale can be documented with. Goods that bear VAT but were sold without any may have had either. */
export const saleDocumentKinds = ({ lines, totals }: Pick<SaleDetail, "lines" | "totals">, vatEnabled: boolean) => [
  ...(totals.tax_minor > 0 || (vatEnabled && lines.some(line => line.taxable)) ? TAXED : []),
  ...(totals.tax_minor === 0 ? ["Factura exenta", "Boleta exenta"] : []),
  ...OTHERS,
];

/** The tax authority's type for a document's kind as the user noted it. Null for a dispatch guide. */
export function siiTypeOf(kind: string | null, of: { tax_minor: number; exempt_minor: number }) {
  const said = ` ${normalizeText(kind ?? "")} `;
  if (/credito| nc /.test(said)) return 61;
  if (/debito| nd /.test(said)) return 56;
  if (said.includes("guia")) return null;
  if (said.includes("boleta")) return of.tax_minor > 0 ? 39 : 41;
  if (said.includes("export")) return 110;
  if (/comprobante|voucher/.test(said)) return 48;
  return said.includes("exent") || (of.exempt_minor > 0 && of.tax_minor <= 0) ? 34 : 33;
}

/** Documents of these types bear no VAT, and the monthly form asks for none. */
export const isExemptType = (sii_type: number) => EXEMPT_TYPES.includes(sii_type);

/** Whether this VAT would be lost, noted under such a kind. */
export const hidesVat = (kind: string | null, tax_minor: number) =>
  tax_minor > 0 &&
  (normalizeText(kind ?? "").includes("exent") || isExemptType(siiTypeOf(kind, { tax_minor, exempt_minor: 0 }) ?? 0));

/** Its VAT is no credit but part of the price. */
export const isBoleta = (kind: string | null) => siiTypeOf(kind, { tax_minor: 1, exempt_minor: 0 }) === 39;

/** Of a dispatch. Its invoice takes its place, and brings the VAT that is a credit. */
export const isGuide = (kind: string | null) => siiTypeOf(kind, { tax_minor: 1, exempt_minor: 0 }) === null;

/** Over prices that are copied from a document, which may have them with VAT or without. */
export const costHeader = (withVat: boolean, taxed: boolean) =>
  `Costo unitario${withVat ? " (con IVA)" : taxed ? " (sin IVA)" : ""}`;

export const givesCredit = (kind: string | null) => !isBoleta(kind) && !isGuide(kind);
