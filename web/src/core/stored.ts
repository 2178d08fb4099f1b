import { useEffect, useState } from "react";
import { backend } from "./backend";
import { useSession } from "./session";

type Plain = Record<string, string | number | boolean | null>;

/**
 * Figures that this computer remembers for the signed-in user, outside the books; undefined until they are read.
 * Each is stored by itself, so two windows keep each other's. One whose default is null is a number when it is set.
 */
export function useStored<Values extends { [Key in keyof Values]: Plain[string] }>(name: string, defaults: Values) {
  const prefix = `${name}.${useSession().session.user!.uid}.`;
  const [found, setFound] = useState<Record<string, unknown>>();
  useEffect(() => void backend.stored().then(setFound, () => setFound({})), []);

  function change(part: Partial<Values>) {
    const entries = Object.fromEntries(Object.entries(part).map(([key, value]) => [prefix + key, value]));
    setFound(old => ({ ...old, ...entries }));
    backend.store(entries).catch(() => {}); // it holds in this window
  }
  const read = ([key, fallback]: [string, unknown]) => {
    const value = found?.[prefix + key];
    return [key, typeof value === typeof (fallback ?? 0) ? value : fallback];
  };
  return [found && (Object.fromEntries(Object.entries(defaults).map(read)) as Values), change] as const;
}
