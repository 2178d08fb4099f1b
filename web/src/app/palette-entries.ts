import { normalizeText, type Term } from "../base";
import type { ReportDescriptor, Right, SearchHit } from "../base/api";
import { type Area, type MenuItem, menuItems, type Place, type SharedScreen } from "../core/area";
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

interface Shown {
  can(right: Right): boolean;
  term(term: Term): string;
  reports: ReportDescriptor[];
}

function placesIn(item: MenuItem, areas: Area[], { term, reports }: Shown): Place[] {
  const tabs = areas.flatMap(area => area.screens?.[item.id as SharedScreen]?.tabs ?? []);
  const sections = item.id === "config" ? areas.flatMap(area => area.settings ?? []) : [];
  const available = item.id === "analisis" ? reports.filter(report => report.available) : [];
  return [
    ...(item.children ?? []),
    ...tabs
      .sort((a, b) => a.order - b.order)
      .map(({ value, label, ...tab }) => ({
        ...tab,
        label: typeof label === "string" ? label : term(label.term),
        path: `${item.path}?tab=${value}` as const,
      })),
    ...sections.map(({ id, ...section }) => ({ ...section, path: `/config/${id}` as const })),
    ...available.map(({ id, title, group }) => ({ label: title, path: `/analisis?r=${id}` as const, words: group })),
  ];
}

/** What the user may start, and where he may go. */
export function areaEntries(areas: Area[], shown: Shown, go: (path: Path) => void): Entry[] {
  const entry = (group: string, title: string, words: string, path: Path) => ({
    group,
    title,
    words,
    run: () => go(path),
  });
  const allowed = ({ right }: { right?: Right }) => !right || shown.can(right);
  const menu = menuItems(areas).filter(allowed);
  const inOrder = new Set(menu.map(item => areas.find(area => area.menu?.includes(item))));
  const actions = [...inOrder]
    .flatMap(area => area?.actions ?? [])
    .filter(allowed)
    .map(({ title, words, path }) => entry("Acciones", title, words, path));
  const places = menu.flatMap(item => [
    entry("Ir a", item.label, `ir ${item.words ?? ""}`, item.path),
    ...placesIn(item, areas, shown)
      .filter(allowed)
      .map(({ label, words = "", path }) => entry("Ir a", `${item.label} › ${label}`, `ir ${words}`, path)),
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

/** Who types a page's whole name and Enter means that page. */
export function namedFirst(entries: Entry[], text: string) {
  const name = normalizeText(text);
  const isNamed = ({ group, title }: Entry) => group === "Ir a" && normalizeText(title.split(" › ").at(-1)!) === name;
  return [...entries.filter(isNamed), ...entries.filter(entry => !isNamed(entry))];
}
