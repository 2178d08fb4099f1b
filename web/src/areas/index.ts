import type { Area } from "../core/area";

/** What each folder's index.ts brings. */
export const areas = Object.values(import.meta.glob<Area>("./*/index.ts", { eager: true, import: "default" }));
