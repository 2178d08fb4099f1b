import type { LucideIcon } from "lucide-react";
import type { ComponentType } from "react";
import type { CompanyProfile } from "./api";

/** What one area of the business gives to the frame. */
export interface Area {
  menu: MenuItem[];
  /** Pages by the pattern of their path ("/ventas/:uid"); the first that fits wins, and gets the named parts as props. */
  pages: Record<string, ComponentType<any>>;
  /** What the search palette can start. */
  actions?: PaletteAction[];
}

export interface MenuItem {
  id: string;
  label: string;
  icon: LucideIcon;
  path: string;
  /** What one does there, for the home page. */
  text?: string;
  /** Left out: every profile shows it. */
  profiles?: CompanyProfile[];
  right?: string;
  /** At the foot of the sidebar. */
  foot?: boolean;
  /** Places inside the page that the palette offers, by label. */
  children?: Record<string, string>;
}

export interface PaletteAction {
  title: string;
  /** More words that find it. */
  words: string;
  path: string;
}

/** The named parts of a path that fits the pattern, or null. */
export function matchPath(pattern: string, segments: string[]) {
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
    for (const [pattern, Page] of Object.entries(area.pages)) {
      const props = matchPath(pattern, segments);
      if (props) return { area, Page, props };
    }
  }
  return null;
}

/** The item whose path goes furthest along with the address; else the first of the area that the page belongs to. */
export function activeItem(areas: Area[], path: string) {
  const items = areas.flatMap(area => area.menu).filter(item => (path + "/").startsWith(item.path.split("?")[0] + "/"));
  const nearest = items.sort((a, b) => b.path.length - a.path.length)[0];
  return nearest ?? findPage(areas, path.split("/").filter(Boolean))?.area.menu[0];
}

/** What the sidebar shows, and what it would show in another profile. */
export function menuFor(areas: Area[], profile: CompanyProfile, extra: string[], can: (right: string) => boolean) {
  const allowed = areas.flatMap(area => area.menu).filter(item => !item.right || can(item.right));
  const fits = (item: MenuItem) => !item.profiles || item.profiles.includes(profile) || extra.includes(item.id);
  return {
    main: allowed.filter(item => !item.foot && fits(item)),
    hidden: allowed.filter(item => !item.foot && !fits(item)),
    foot: allowed.filter(item => item.foot),
  };
}
