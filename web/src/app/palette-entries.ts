import { normalizeText } from "../ui";
import type { SearchHit } from "./api";
import type { Area } from "./area";

export interface Entry {
  group: string;
  title: string;
  subtitle?: string;
  words: string;
  run(): void;
}

/** By the kind of record: its group, and the address that shows one. */
const RECORDS: Record<string, { group: string; path: string }> = {
  cliente: { group: "Clientes", path: "/clientes/" },
  proveedor: { group: "Proveedores", path: "/proveedores/" },
  producto: { group: "Productos", path: "/productos?ver=" },
  venta: { group: "Ventas", path: "/ventas/" },
  cotizacion: { group: "Cotizaciones", path: "/cotizaciones/" },
  orden_compra: { group: "Órdenes de compra", path: "/compras/oc/" },
  documento: { group: "Documentos", path: "/documentos?ver=" },
};

export const hitEntries = (hits: SearchHit[], go: (path: string) => void): Entry[] =>
  hits.map(({ kind, uid, title, subtitle }) => ({
    group: RECORDS[kind]!.group,
    title,
    subtitle,
    words: uid,
    run: () => go(RECORDS[kind]!.path + uid),
  }));

export function areaEntries(areas: Area[], go: (path: string) => void): Entry[] {
  const entry = (group: string, title: string, words: string, path: string) => ({
    group,
    title,
    words,
    run: () => go(path),
  });
  const actions = areas
    .flatMap(area => area.actions ?? [])
    .map(({ title, words, path }) => entry("Acciones", title, words, path));
  const places = areas
    .flatMap(area => area.menu)
    .flatMap(item => [
      entry("Ir a", item.label, "ir", item.path),
      ...Object.entries(item.children ?? {}).map(([label, path]) =>
        entry("Ir a", `${item.label} › ${label}`, "ir", path),
      ),
    ]);
  return [...actions, ...places];
}

/** The entries that hold every typed word; without words, what one may want to do next. */
export function matchEntries(entries: Entry[], text: string) {
  const words = normalizeText(text).split(" ").filter(Boolean);
  if (words.length === 0) return entries.filter(entry => entry.group !== "Ir a");
  return entries.filter(entry => {
    const content = normalizeText(`${entry.title} ${entry.words}`);
    return words.every(word => content.includes(word));
  });
}
