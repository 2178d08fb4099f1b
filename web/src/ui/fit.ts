import { type CSSProperties, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";

let lastWidth = 0; // of the table before, which the next one mostly shares: then it is drawn only once

/**
 * Makes a table's columns fit its box: the letters shrink to `fit`, a share of their size, until they do. `leasts` has
 * the smallest share for rows of one line and, if the table can draw them, of two, which begin in full size again.
 * It measures only when `content` changes: measuring lays out whatever else the same click has drawn.
 */
export function useFit(leasts: readonly number[], content: readonly unknown[]) {
  const box = useRef<HTMLDivElement>(null);
  const [state, setState] = useState({ width: lastWidth, lines: 1, fit: 1 });

  const check = useEffectEvent(() => {
    const { offsetWidth, clientWidth: room, scrollWidth: needed } = box.current!;
    if (offsetWidth === 0) return; // still out of sight
    lastWidth = offsetWidth;
    if (state.width !== offsetWidth) return setState({ width: offsetWidth, lines: 1, fit: 1 });
    if (needed <= room + 1) return; // rounded
    const { width, lines } = state;
    const least = leasts[lines - 1]!;
    const fit = (state.fit * room) / needed;
    if (fit >= least) setState({ width, lines, fit });
    else if (lines < leasts.length) setState({ width, lines: lines + 1, fit: 1 });
    else if (state.fit > least) setState({ width, lines, fit: least });
  });
  useLayoutEffect(() => check(), [state, ...content]);
  useLayoutEffect(() => {
    const resized = new ResizeObserver(() => flushSync(check)); // before the window shows it
    resized.observe(box.current!);
    return () => resized.disconnect();
  }, []);

  // Only what cannot shrink any more is scrolled sideways.
  const overflowX = state.fit > leasts.at(-1)! ? "hidden" : undefined;
  return { box, ...state, style: { "--fit": state.fit, overflowX } as CSSProperties };
}
