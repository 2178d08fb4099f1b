import { type CSSProperties, useLayoutEffect, useRef, useState } from "react";

let lastWidth = 0; // of the table before, which the next one mostly shares: then it is drawn only once

/**
 * Makes a table's columns fit its box: the letters shrink to `fit`, a share of their size, until they do. `leasts` has
 * the smallest share for rows of one line and, if the table can draw them, of two, which begin in full size again.
 */
export function useFit(leasts: readonly number[]) {
  const box = useRef<HTMLDivElement>(null);
  const [state, setState] = useState({ width: lastWidth, lines: 1, fit: 1 });

  useLayoutEffect(() => {
    const element = box.current!;
    const begin = () => {
      const width = (lastWidth = element.offsetWidth);
      setState(state => (state.width === width ? state : { width, lines: 1, fit: 1 }));
    };
    begin();
    const resized = new ResizeObserver(begin);
    resized.observe(element);
    return () => resized.disconnect();
  }, []);

  useLayoutEffect(() => {
    const { offsetWidth, clientWidth: room, scrollWidth: needed } = box.current!;
    const { width, lines } = state;
    if (width === 0 || width !== offsetWidth || needed <= room + 1) return; // rounded
    const least = leasts[lines - 1]!;
    const fit = (state.fit * room) / needed;
    if (fit >= least) setState({ width, lines, fit });
    else if (lines < leasts.length) setState({ width, lines: lines + 1, fit: 1 });
    else if (state.fit > least) setState({ width, lines, fit: least });
  });

  // Only what cannot shrink any more is scrolled sideways.
  const overflowX = state.fit > leasts.at(-1)! ? "hidden" : undefined;
  return { box, ...state, style: { "--fit": state.fit, overflowX } as CSSProperties };
}
