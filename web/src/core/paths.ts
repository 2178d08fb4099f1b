/** Every page there is. A part that begins with ":" is given to the page under that name. */
export const PATTERNS = [
  "/inicio",
  "/config",
  "/config/:section",
  "/documentos",
  "/productos",
  "/clientes",
  "/clientes/:uid",
  "/inventario",
  "/inventario/producto/:uid",
  "/inventario/ingreso",
  "/inventario/transferencia",
  "/inventario/ajuste",
  "/dinero",
  "/dinero/gasto/:uid",
  "/proveedores",
  "/proveedores/:uid",
  "/compras",
  "/compras/oc/nueva",
  "/compras/oc/:uid",
  "/compras/oc/:uid/editar",
  "/compras/doc/nueva",
  "/compras/doc/:uid",
  "/promociones",
  "/envios",
  "/ventas",
  "/ventas/nueva",
  "/ventas/:uid",
  "/ventas/:uid/editar",
  "/cotizaciones",
  "/cotizaciones/nueva",
  "/cotizaciones/:uid",
  "/cotizaciones/:uid/editar",
  "/gastos",
  "/gastos/gasto/:uid",
  "/comex",
  "/comex/importacion/nueva",
  "/comex/importacion/:uid",
  "/comex/importacion/:uid/editar",
  "/remuneraciones",
  "/remuneraciones/liquidacion/:id",
  "/remuneraciones/finiquito/:id",
  "/contabilidad",
  "/analisis",
] as const;
export type Pattern = (typeof PATTERNS)[number];

/** In display order. */
export const SECTIONS = [
  "negocio",
  "usuarios",
  "numeracion",
  "monedas",
  "alertas",
  "respaldos",
  "seguridad",
  "apariencia",
] as const;
export type Section = (typeof SECTIONS)[number];

type Filled<P> = P extends "/config/:section"
  ? `/config/${Section}`
  : P extends `${infer Head}:${string}/${infer Tail}`
    ? `${Head}${string}/${Tail}`
    : P extends `${infer Head}:${string}`
      ? `${Head}${string}`
      : P;

/** An address that leads to a page, with or without a query. */
export type Path = Filled<Pattern> | `${Filled<Pattern>}?${string}`;

type Fixed = Exclude<Pattern, `${string}:${string}`> | `/config/${Section}`;

/** One that names no record. */
export type FixedPath = Fixed | `${Fixed}?${string}`;

/** Nobody writes a record's uid by hand: "/ventas/nuva" fits "/ventas/:uid", but is a slip of the pen. */
export type Spelled<P extends Path> = P extends FixedPath ? P : {} extends Record<P, true> ? P : never;

/** What the page of a pattern is given. */
export type Params<P> = P extends `${string}:${infer Name}/${string}`
  ? Record<Name, string>
  : P extends `${string}:${infer Name}`
    ? Record<Name, string>
    : Record<never, never>;

/** Where a record of each kind is shown, and the codes by which documents and movements name that kind. */
export const RECORDS = {
  cliente: { at: "/clientes/", codes: [] },
  proveedor: { at: "/proveedores/", codes: [] },
  producto: { at: "/productos?ver=", codes: [] },
  documento: { at: "/documentos?ver=", codes: [] },
  cotizacion: { at: "/cotizaciones/", codes: ["COT"] },
  venta: { at: "/ventas/", codes: ["VEN", "FV"] },
  orden_compra: { at: "/compras/oc/", codes: ["OC"] },
  compra: { at: "/compras/doc/", codes: ["COM"] },
  gasto: { at: "/gastos/gasto/", codes: ["GAS"] },
  importacion: { at: "/comex/importacion/", codes: ["IMP"] },
} satisfies Record<string, { at: Path; codes: string[] }>;

/** The page of a record, by its kind ("venta") or its code ("FV"); null for one that has none. */
export function recordPath(kind: string, uid: string | null): Path | null {
  const found = Object.entries<{ at: Path; codes: string[] }>(RECORDS).find(
    ([name, { codes }]) => name === kind || codes.includes(kind),
  );
  return found && uid ? ((found[1].at + uid) as Path) : null;
}

/** A link that the back end wrote. The compiler cannot follow those; links.test.ts does. */
export const linkPath = (link: string) => link as Path;
