/** The colours a business can choose from; the values are in theme.css, under the same ids. */
export const ACCENTS = [
  { id: "turquesa", label: "Turquesa (ORVANE)" },
  { id: "azul", label: "Azul" },
  { id: "verde", label: "Verde" },
  { id: "morado", label: "Morado" },
  { id: "naranjo", label: "Naranjo" },
  { id: "frambuesa", label: "Frambuesa" },
  { id: "grafito", label: "Grafito" },
  { id: "dorado", label: "Dorado" },
] as const;

/** The accent that an id stands for; anything unknown is the default. */
export const accentOf = (id: string | null | undefined) => ACCENTS.find(accent => accent.id === id) ?? ACCENTS[0];

/** Colours the whole page for one business. */
export function applyAccent(id: string | null | undefined) {
  const accent = accentOf(id);
  if (accent === ACCENTS[0]) delete document.documentElement.dataset.accent;
  else document.documentElement.dataset.accent = accent.id;
}
