import { normalizeText } from "../../base";
import { EXEMPT_TYPES } from "../../base/tables";

/** What the tax authority's own systems issue; stored as these texts. */
export const TAX_DOCUMENT_KINDS = ["Factura", "Boleta", "Factura exenta", "Guía de despacho", "Otro"];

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

/** Its VAT is no credit but part of the price. */
export const isBoleta = (kind: string | null) => siiTypeOf(kind, { tax_minor: 1, exempt_minor: 0 }) === 39;
