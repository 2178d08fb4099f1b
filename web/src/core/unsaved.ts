import { createContext, useContext, useEffect, useRef, useState, useSyncExternalStore } from "react";

// What is typed and not saved is never left without a question.

type Holds = Set<() => boolean>;
const everywhere: Holds = new Set();
const HoldsContext = createContext(everywhere);
const listeners = new Set<() => void>();
let question: (() => void) | null = null;

/** While `unsaved` is true, every way out of the page asks first. */
export function useUnsaved(unsaved: boolean | (() => boolean)) {
  const holds = useContext(HoldsContext);
  const latest = useRef(unsaved);
  latest.current = unsaved;
  useEffect(() => {
    const hold = () => (typeof latest.current === "function" ? latest.current() : latest.current);
    holds.add(hold);
    return () => void holds.delete(hold);
  }, [holds]);
}

export const anyUnsaved = (where = everywhere) => [...where].some(hold => hold());

/** For a part of the page that has a way out of its own: what is unsaved in there, to be asked and to be provided. */
export function useHolds() {
  const [inside] = useState<Holds>(() => new Set());
  useUnsaved(() => anyUnsaved(inside));
  return inside;
}
export const HoldsProvider = HoldsContext;

/** Does `leave` at once, or, when something is unsaved, once the user says so. */
export function whenLeaving(leave: () => void, unsaved = anyUnsaved()) {
  if (unsaved) ask(leave);
  else leave();
}

/** Nobody but who was asked may answer. */
export const withdrawQuestion = () => ask(null);

function ask(leave: typeof question) {
  question = leave;
  for (const listener of listeners) listener();
}

function subscribe(listener: () => void) {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/** The open question, for the one dialog that shows it. */
export function useLeaveQuestion() {
  const leave = useSyncExternalStore(subscribe, () => question);
  return leave && { leave, close: () => ask(null) };
}
