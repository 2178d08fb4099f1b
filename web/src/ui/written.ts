import { type RefObject, useEffect, useRef } from "react";

const WRITTEN = "orvane:written";

/** For a block that changes its form without a keystroke: a pick, a line removed. */
export const markWritten = (element: Element | null) => element?.dispatchEvent(new Event(WRITTEN, { bubbles: true }));

/** Whether anything in `fields` was changed. Searches don't count, nor what stands under `data-instant`, nor other dialogs. */
export function useWritten(fields: RefObject<HTMLElement | null>) {
  const written = useRef(false);
  useEffect(() => {
    const note = ({ target }: Event) => {
      const form = fields.current;
      if (!(target instanceof Element) || !form?.contains(target) || target.closest("[type=search], [data-instant]"))
        return;
      if (target.closest("dialog") === form.closest("dialog")) written.current = true;
    };
    const events = ["input", WRITTEN];
    for (const name of events) addEventListener(name, note, true);
    return () => {
      for (const name of events) removeEventListener(name, note, true);
    };
  }, [fields]);
  return written;
}
