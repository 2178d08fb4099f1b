import type { LucideIcon } from "lucide-react";
import { type ComponentType, createContext, useContext } from "react";
import type { Term } from "../base";
import type { CompanyProfile, Right } from "../base/api";
import type { FixedPath, Params, Pattern, Section } from "./paths";
import { useSession } from "./session";

/** What one area of the business gives to the frame: the default export of its index.ts. */
export interface Area {
  menu?: MenuItem[];
  /** The first pattern that fits wins, and its page gets the named parts as props. */
  pages?: { [P in Pattern]?: ComponentType<Params<P>> };
  /** What the search palette can start. */
  actions?: PaletteAction[];
  settings?: SettingsEntry[];
  /** Tabs for the screens that several areas fill, and the numbers beside their labels by the tab's value. */
  screens?: { [Screen in SharedScreen]?: { tabs: AreaTab[]; counts?(): Promise<Record<string, number>> } };
  /** Stands in the top bar, before the user's menu. */
  TopBarItem?: ComponentType;
}

const MENU_ORDER = [
  "inicio",
  "vender",
  "clientes",
  "productos",
  "promociones",
  "comprar",
  "inventario",
  "envios",
  "gastos",
  "dinero",
  "comex",
  "contabilidad",
  "remuneraciones",
  "analisis",
  "documentos",
  "negocio",
  "config",
] as const;

export interface MenuItem {
  id: (typeof MENU_ORDER)[number];
  label: string;
  icon: LucideIcon;
  path: FixedPath;
  /** What one does there, for the home page. */
  text?: string;
  /** Left out: every profile shows it. */
  profiles?: CompanyProfile[];
  right?: Right;
  /** At the foot of the sidebar. */
  foot?: boolean;
  /** More words that find it in the palette. */
  words?: string;
  /** Places inside the page that the palette offers, besides the tabs and sections that areas bring to it. */
  children?: Place[];
}

export interface Place {
  label: string;
  path: FixedPath;
  right?: Right;
  words?: string;
}

interface PaletteAction {
  title: string;
  /** More words that find it. */
  words: string;
  path: FixedPath;
  right: Right;
}

interface SettingsEntry {
  id: Section;
  label: string;
  icon: LucideIcon;
  right?: Right;
  words?: string;
  Page: ComponentType;
}

export type SharedScreen = "inventario" | "dinero" | "contabilidad";

interface AreaTab {
  /** Its name in the address. */
  value: string;
  /** Its place among the tabs of all areas. */
  order: number;
  label: string | { term: Term };
  right?: Right;
  words?: string;
  /** `changed` has the counts read again. */
  Content: ComponentType<{ changed(): void }>;
  /** In the page's header while the tab is open. */
  Actions?: ComponentType;
}

const AreasContext = createContext<Area[]>([]);
export const AreasProvider = AreasContext;
export const useAreas = () => useContext(AreasContext);

/** The named parts of a path that fits the pattern, or null. */
function matchPath(pattern: string, segments: string[]) {
  const parts = pattern.split("/").slice(1);
  const named: Record<string, string> = {};
  const fits =
    parts.length === segments.length &&
    parts.every((part, place) => {
      if (part.startsWith(":")) named[part.slice(1)] = segments[place]!;
      return part.startsWith(":") || part === segments[place];
    });
  return fits ? named : null;
}

export function findPage(areas: Area[], segments: string[]) {
  for (const area of areas) {
    for (const [pattern, Page] of Object.entries(area.pages ?? {})) {
      const props = matchPath(pattern, segments);
      if (props) return { area, Page: Page as ComponentType<typeof props>, props };
    }
  }
  return null;
}

/** In the order of the sidebar. */
export const menuItems = (areas: Area[]) =>
  areas.flatMap(area => area.menu ?? []).sort((a, b) => MENU_ORDER.indexOf(a.id) - MENU_ORDER.indexOf(b.id));

/** The item whose path goes furthest along with the address; else the last of the area that the page belongs to. */
export function activeItem(areas: Area[], path: string) {
  const items = menuItems(areas).filter(item => (path + "/").startsWith(item.path.split("?")[0] + "/"));
  const nearest = items.sort((a, b) => b.path.length - a.path.length)[0];
  return nearest ?? findPage(areas, path.split("/").filter(Boolean))?.area.menu?.at(-1);
}

/** Whether the user may see the module that a path leads to. */
export function useMayOpen() {
  const areas = useAreas();
  const { can } = useSession();
  return (path: string) => {
    const right = activeItem(areas, path.split("?")[0]!)?.right;
    return !right || can(right);
  };
}

/** What the sidebar shows, and what it would show in another profile. */
export function menuFor(areas: Area[], profile: CompanyProfile, extra: string[], can: (right: Right) => boolean) {
  const allowed = menuItems(areas).filter(item => !item.right || can(item.right));
  const fits = (item: MenuItem) => !item.profiles || item.profiles.includes(profile) || extra.includes(item.id);
  return {
    main: allowed.filter(item => !item.foot && fits(item)),
    hidden: allowed.filter(item => !item.foot && !fits(item)),
    foot: allowed.filter(item => item.foot),
  };
}
