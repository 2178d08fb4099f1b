import { normalizeText } from "../ui";
import type { Area } from "./area";

export interface Entry {
  group: string;
  title: string;
  words: string;
  run(): void;
}

export function areaEntries(areas: Area[], go: (path: string) => void): Entry[] {
  const entry = (group: string, title: string, words: string, path: string) => ({ group, title, words, run: () => go(path) });
  const actions = areas.flatMap(area => area.actions ?? []).map(({ title, words, path }) => entry("Acciones", title, words, path));
  const places = areas.flatMap(area => area.menu).flatMap(item => [
    entry("Ir a", item.label, "ir", item.path),
    ...Object.entries(item.children ?? {}).map(([label, path]) => entry("Ir a", `${item.label} › ${label}`, "ir", path)),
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
