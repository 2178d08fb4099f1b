export type View = "simple" | "contador";

const VIEW_LABELS = {
  por_cobrar: { simple: "Dinero que te deben", contador: "Deudores por venta (CxC)" },
  por_pagar: { simple: "Dinero que debes", contador: "Proveedores (CxP)" },
  disponible: { simple: "Dinero disponible", contador: "Disponible (caja y bancos)" },
  utilidad_mes: { simple: "Utilidad estimada del mes", contador: "Resultado del período (preliminar)" },
  ventas_mes: { simple: "Ventas del mes", contador: "Ingresos por ventas del período" },
  gastos_mes: { simple: "Gastos del mes", contador: "Gastos de administración y ventas" },
  iva_estimado: { simple: "IVA estimado (informativo)", contador: "Débito − crédito fiscal (estimado)" },
  costo_venta: { simple: "Costo de lo vendido", contador: "Costo de ventas" },
  margen: { simple: "Ganancia de la venta", contador: "Margen bruto" },
  neto: { simple: "Subtotal sin impuesto", contador: "Neto afecto" },
  exento: { simple: "Sin impuesto", contador: "Exento" },
  impuesto: { simple: "IVA", contador: "IVA débito" },
  vencido: { simple: "Atrasado", contador: "Vencido" },
};
export type Term = keyof typeof VIEW_LABELS;

/** A business term in plain words, or in the accountant's. */
export const viewLabel = (term: Term, view: View) => VIEW_LABELS[term][view];

export const PROFILE_LABELS = { emprendedor: "Emprendedor", negocio: "Negocio", empresa: "Empresa" };

/** The options of a choice, in the order in which their labels are written. */
export const choices = <Value extends string>(labels: Record<Value, string>) =>
  Object.entries<string>(labels).map(([value, label]) => ({ value: value as Value, label }));
