import { normalizeText } from "../base";
import type { Right, SearchHit } from "../base/api";
import { type Area, menuItems } from "../core/area";
import { type Path, recordPath } from "../core/paths";

export interface Entry {
  group: string;
  title: string;
  subtitle?: string;
  words: string;
  run(): void;
}

const GROUPS: Record<string, string> = {
  cliente: "Clientes",
  proveedor: "Proveedores",
  producto: "Productos",
  venta: "Ventas",
  cotizacion: "Cotizaciones",
  orden_compra: "Órdenes de compra",
  documento: "Documentos",
};

export const hitEntries = (hits: SearchHit[], go: (path: Path) => void): Entry[] =>
  hits.map(({ kind, uid, title, subtitle }) => ({
    group: GROUPS[kind]!,
    title,
    subtitle,
    words: uid,
    run: () => go(recordPath(kind, uid)!),
  }));

/** What the user may start, and where he may go. */
export function areaEntries(areas: Area[], can: (right: Right) => boolean, go: (path: Path) => void): Entry[] {
  const entry = (group: string, title: string, words: string, path: Path) => ({
    group,
    title,
    words,
    run: () => go(path),
  });
  const allowed = ({ right }: { right?: Right }) => !right || can(right);
  const menu = menuItems(areas).filter(allowed);
  const inOrder = new Set(menu.map(item => areas.find(area => area.menu?.includes(item))));
  const actions = [...inOrder]
    .flatMap(area => area?.actions ?? [])
    .filter(allowed)
    .map(({ title, words, path }) => entry("Acciones", title, words, path));
  const places = menu.flatMap(item => [
    entry("Ir a", item.label, "ir", item.path),
    ...(item.children ?? [])
      .filter(allowed)
      .map(({ label, path }) => entry("Ir a", `${item.label} › ${label}`, "ir", path)),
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
