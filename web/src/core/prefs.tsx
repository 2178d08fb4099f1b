import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { type Term, type View, viewLabel } from "../base";
import { backend, type Stored } from "./backend";

/** The preferences of this computer, for all its businesses and windows. */
export interface UiPrefs {
  theme: "sistema" | "claro" | "oscuro";
  density: "comoda" | "compacta";
  view: View;
  sidebarCollapsed: boolean;
  /** Menu items that the user shows although his profile hides them. */
  extraModules: string[];
  /** By business; a business without an entry has the default accent. */
  companyAccents: Record<string, string>;
}

const DEFAULTS: UiPrefs = {
  theme: "sistema",
  density: "comoda",
  view: "simple",
  sidebarCollapsed: false,
  extraModules: [],
  companyAccents: {},
};

const isText = (value: unknown) => typeof value === "string";
const oneOf =
  (...values: unknown[]) =>
  (value: unknown) =>
    values.includes(value);
const VALID: Record<keyof UiPrefs, (value: unknown) => boolean> = {
  theme: oneOf("sistema", "claro", "oscuro"),
  density: oneOf("comoda", "compacta"),
  view: oneOf("simple", "contador"),
  sidebarCollapsed: oneOf(true, false),
  extraModules: value => Array.isArray(value) && value.every(isText),
  companyAccents: value => value?.constructor === Object && Object.values(value).every(isText),
};

/** The file is anybody's to edit: what is missing or wrong in it takes its default. */
export function withDefaults(stored: Stored): UiPrefs {
  const valid = Object.entries(VALID).filter(([key, isValid]) => isValid(stored[key]));
  return { ...DEFAULTS, ...Object.fromEntries(valid.map(([key]) => [key, stored[key]])) };
}

export const loadPrefs = () => backend.stored().then(withDefaults, () => DEFAULTS);

/** A change that builds on the old value is a function: another window may have changed that value meanwhile. */
type Change = Partial<UiPrefs> | ((prefs: UiPrefs) => Partial<UiPrefs>);
const changeOf = (change: Change, prefs: UiPrefs) => (typeof change === "function" ? change(prefs) : change);

interface Prefs {
  prefs: UiPrefs;
  setPrefs(change: Change): void;
  /** A business term in the words of the chosen view. */
  term(term: Term): string;
}

const PrefsContext = createContext<Prefs | null>(null);

export function usePrefs() {
  const prefs = useContext(PrefsContext);
  if (!prefs) throw new Error("PrefsProvider ausente");
  return prefs;
}

export function PrefsProvider({ initial, children }: { initial: UiPrefs; children: ReactNode }) {
  const [prefs, show] = useState(initial);
  const changes = useRef(0);

  const setPrefs = useCallback(async (change: Change) => {
    const mine = ++changes.current;
    show(shown => ({ ...shown, ...changeOf(change, shown) }));
    try {
      const merged = await backend.store(typeof change === "function" ? change(await loadPrefs()) : change);
      if (mine === changes.current) show(withDefaults(merged));
    } catch {
      // The choice holds in this window; a preference is no reason to stop anybody's work.
    }
  }, []);

  useLayoutEffect(() => {
    const { dataset } = document.documentElement;
    if (prefs.theme === "sistema") delete dataset.theme;
    else dataset.theme = prefs.theme === "oscuro" ? "dark" : "light";
    dataset.density = prefs.density;
  }, [prefs.theme, prefs.density]);

  const value = useMemo(
    () => ({ prefs, setPrefs, term: (term: Term) => viewLabel(term, prefs.view) }),
    [prefs, setPrefs],
  );
  return <PrefsContext value={value}>{children}</PrefsContext>;
}
