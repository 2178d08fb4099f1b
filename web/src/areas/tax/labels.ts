import { choices } from "../../base";
import type { PurchaseKind, TaxDirection } from "../../base/api";

export const KIND_LABELS: Record<PurchaseKind, string> = {
  giro: "Del giro",
  supermercado: "Supermercado",
  activo_fijo: "Activo fijo",
  uso_comun: "Uso común",
  sin_derecho: "Sin derecho a crédito",
  bien_raiz: "Bien raíz",
};

export const KIND_OPTIONS = choices(KIND_LABELS);

export const SIDES = {
  venta: {
    title: "Ventas",
    plural: "ventas",
    party: "Cliente",
    types: [33, 34, 39, 41, 48, 56, 61, 110],
    usualType: 39,
  },
  compra: { title: "Compras", plural: "compras", party: "Proveedor", types: [33, 34, 56, 61, 914], usualType: 33 },
} satisfies Record<TaxDirection, unknown>;

export const REGIME_LABELS = {
  "14d3": "Pro Pyme general (art. 14 letra D N°3)",
  "14d8": "Pro Pyme transparente (art. 14 letra D N°8)",
  "14a": "Régimen general (art. 14 letra A)",
};
