import { useEffect, useRef, useSyncExternalStore } from "react";

// What is typed and not saved is never left without a question.

const holds = new Set<() => boolean>();
const listeners = new Set<() => void>();
let question: (() => void) | null = null;

/** While `unsaved` is true, every way out of the page asks first. */
export function useUnsaved(unsaved: boolean | (() => boolean)) {
  const latest = useRef(unsaved);
  latest.current = unsaved;
  useEffect(() => {
    const hold = () => (typeof latest.current === "function" ? latest.current() : latest.current);
    holds.add(hold);
    return () => void holds.delete(hold);
  }, []);
}

export const anyUnsaved = () => [...holds].some(hold => hold());

/** Does `leave` at once, or, when something is unsaved, once the user says so. */
export function whenLeaving(leave: () => void, unsaved = anyUnsaved()) {
  if (unsaved) ask(leave);
  else leave();
}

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
