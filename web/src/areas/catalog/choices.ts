import type { StockPolicy } from "../../base/api";

export const UNITS = [
  { value: "un", label: "Unidad (un)" },
  { value: "kg", label: "Kilogramo (kg)" },
  { value: "gr", label: "Gramo (gr)" },
  { value: "lt", label: "Litro (lt)" },
  { value: "m", label: "Metro (m)" },
  { value: "m2", label: "Metro cuadrado (m2)" },
  { value: "cj", label: "Caja (cj)" },
  { value: "hr", label: "Hora (hr)" },
  { value: "sv", label: "Servicio (sv)" },
];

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
export const policyOf = (value: StockPolicy) => STOCK_POLICIES.find(policy => policy.value === value)!;
