import { choices, joined } from "../../base";
import type { ProductSummary, StockPolicy } from "../../base/api";

export const UNITS = choices({
  un: "Unidad (un)",
  kg: "Kilogramo (kg)",
  gr: "Gramo (gr)",
  lt: "Litro (lt)",
  m: "Metro (m)",
  m2: "Metro cuadrado (m2)",
  cj: "Caja (cj)",
  hr: "Hora (hr)",
  sv: "Servicio (sv)",
});

export const STOCK_POLICIES: { value: StockPolicy; label: string; hint: string }[] = [
  {
    value: "general",
    label: "Usar la regla del negocio",
    hint: "Sigue lo que elegiste en Inventario: permitir o no vender sin stock.",
  },
  { value: "bloquear", label: "No vender sin stock", hint: "Solo se vende lo que hay en bodega." },
  {
    value: "vender",
    label: "Vender igual (sin stock)",
    hint: "Se vende aunque no haya; el stock queda en negativo hasta que compres.",
  },
  {
    value: "reservar",
    label: "Tomar reservas",
    hint:
      "La venta aparta lo que hay y deja pendiente lo que falta. " +
      "El stock se descuenta al despachar (Inventario → Por despachar).",
  },
];
export const categoriesOf = (product: ProductSummary) => joined(" · ", product.category, ...product.extra_categories);

export const policyOf = (value: StockPolicy) => STOCK_POLICIES.find(policy => policy.value === value)!;
