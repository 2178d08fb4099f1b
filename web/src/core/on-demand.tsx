import { type ComponentType, useLayoutEffect, useState } from "react";
import { flushSync } from "react-dom";
import { useExpect } from "./arrival";

const pages: (() => Promise<void>)[] = [];

/** Reads one page after the other, those too that a page brings, so that the first visit finds its own here. */
export async function readAllPages() {
  for (const read of pages) await read().catch(() => {}); // whoever opens it sees why
}

/**
 * A page that is read from the program when it is first shown, if not before: `onDemand(() => import("./editor"))`.
 * That takes a few milliseconds, and React's own `lazy` would show a spinner for 300.
 */
export function onDemand<Props extends object>(load: () => Promise<{ default: ComponentType<Props> }>) {
  let Page: ComponentType<Props> | undefined;
  const read = () => load().then(module => void (Page = module.default));
  pages.push(read);
  return function OnDemand(props: Props) {
    const [, redraw] = useState(0);
    const expect = useExpect();
    useLayoutEffect(() => {
      if (Page) return;
      const drawn = expect();
      read()
        .then(
          () => flushSync(() => redraw(1)), // it asks its own questions before this one is answered
          error =>
            redraw(() => {
              throw error;
            }),
        )
        .finally(() => drawn(() => {}));
    }, [expect]);
    return Page ? <Page {...props} /> : null;
  };
}
