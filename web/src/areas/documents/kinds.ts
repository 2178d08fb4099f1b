/** What the tax authority's own systems issue; stored as these texts. */
export const TAX_DOCUMENT_KINDS = ["Factura", "Boleta", "Factura exenta", "Guía de despacho", "Otro"];
