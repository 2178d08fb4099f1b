import { normalizeText } from "../../base";

/** What the tax authority's own systems issue; stored as these texts. */
export const TAX_DOCUMENT_KINDS = ["Factura", "Boleta", "Factura exenta", "Guía de despacho", "Otro"];

/** As the program reads a document's kind. A boleta's VAT is no credit but part of the price. */
export function isBoleta(kind: string | null) {
  const said = ` ${normalizeText(kind ?? "")} `;
  return said.includes("boleta") && !/credito| nc |debito| nd |guia/.test(said);
}
