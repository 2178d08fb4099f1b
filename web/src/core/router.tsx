import { type ComponentProps, type MouseEvent, useSyncExternalStore } from "react";
import type { Path } from "./paths";

// The page's address is its fragment (#/clientes/…?tab=…), so back, forward and reload work.

export interface Route {
  path: string;
  segments: string[];
  query: Record<string, string>;
}

export function parseRoute(fragment: string): Route {
  const [path = "", ...rest] = fragment.replace(/^#/, "").split("?");
  const segments = path.split("/").filter(Boolean).map(decode);
  return {
    path: segments.length > 0 ? path : "/inicio",
    segments: segments.length > 0 ? segments : ["inicio"],
    query: Object.fromEntries(new URLSearchParams(rest.join("?"))),
  };
}

function decode(segment: string) {
  try {
    return decodeURIComponent(segment);
  } catch {
    return segment;
  }
}

// How many of our own entries lie before this one: the length of the browser's history also counts those after it.
const depth = () => (history.state as { depth: number } | null)?.depth ?? 0;

let held: ((leave: () => void) => void) | null = null;

/** While something is half written, leaving its page asks first. `ask` gets what to do when the user goes all the same. */
export function holdPage(ask: (leave: () => void) => void) {
  held = ask;
  return () => void (held = null);
}

function leave(go: () => void) {
  if (!held) return go();
  held(() => {
    held = null;
    go();
  });
}

/** To another page, or with `replace` in the place of this one, as after saving it. */
export function navigate(path: Path, replace = false) {
  if (replace || parseRoute(path).path === currentRoute().path) go(path, replace);
  else leave(() => go(path, false));
}

function go(path: string, replace: boolean) {
  const address = "#" + path;
  if (replace) history.replaceState({ depth: depth() }, "", address);
  else history.pushState({ depth: depth() + 1 }, "", address);
  window.dispatchEvent(new HashChangeEvent("hashchange"));
}

/** One step back, or to `fallback` where there is nothing to go back to. */
export function goBack(fallback: Path) {
  leave(() => {
    if (depth() > 0) history.back();
    else navigate(fallback, true);
  });
}

export function Link({ to, onClick, ...rest }: ComponentProps<"a"> & { to: Path }) {
  const follow = (event: MouseEvent<HTMLAnchorElement>) => {
    event.preventDefault();
    onClick?.(event);
    navigate(to);
  };
  return <a href={"#" + to} onClick={follow} {...rest} />;
}

function subscribe(changed: () => void) {
  const events = ["hashchange", "popstate"];
  events.forEach(event => window.addEventListener(event, changed));
  return () => events.forEach(event => window.removeEventListener(event, changed));
}

let last = { fragment: "", route: parseRoute("") };

function currentRoute() {
  if (last.fragment !== location.hash) last = { fragment: location.hash, route: parseRoute(location.hash) };
  return last.route;
}

export const useRoute = () => useSyncExternalStore(subscribe, currentRoute);

/** Tabs, filters and open panels live in the address: `setQuery({ tab: "stock", ver: null })` changes it in place. */
export function useQuery() {
  const { query } = useRoute();
  return [query, setQuery] as const;
}

function setQuery(change: Record<string, string | null>) {
  const { path, query } = currentRoute();
  const entries = Object.entries({ ...query, ...change }).filter(([, value]) => value);
  const text = new URLSearchParams(entries as [string, string][]).toString();
  go(text ? `${path}?${text}` : path, true);
}
