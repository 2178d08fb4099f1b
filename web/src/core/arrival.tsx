import { createContext, type ReactNode, useContext, useLayoutEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { isTextKey } from "../base";

type Draw = () => void;
/** Says that something is asked. What it returns is given the drawing of the answer, once that is here. */
type Expect = () => (draw: Draw) => void;

const ExpectContext = createContext<Expect>(() => draw => draw());
export const useExpect = () => useContext(ExpectContext);

const PATIENCE_MS = 100;

interface ArrivalProps {
  id?: string;
  onShown?(): void;
  children: ReactNode;
}

/**
 * What `id` names, drawn when its first answers are here. Until then, though not for long, what was here before stays
 * in sight, so that a click changes the window once.
 */
export function Arrival({ id, ...visit }: ArrivalProps) {
  const stage = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    // React has ended what it takes out, and what stays is its picture: its forms must not send themselves.
    // Plainer ways were tried on ten years of data, where the median of 524 clicks is 64 ms with this one:
    // - React keeps the old page beside the next, or a transition does: as fast, but it still hears the keys, and a
    //   dozen quick Ctrl+Enter saved one quote eleven times;
    // - <Activity> ends it: 62 ms, but React hides it too, and the window is empty until the answers come;
    // - it is put back once React has taken it out: 72 ms, and it jumps to its top.
    stage.current!.removeChild = <T extends Node>(content: T) => {
      if ((content as Node as HTMLElement).hidden) (content as Node as HTMLElement).remove();
      return content;
    };
    stage.current!.addEventListener("submit", event => event.preventDefault());
  }, []);
  return (
    <div ref={stage} className="arrival">
      <Visit key={id} {...visit} />
    </div>
  );
}

function Visit({ onShown, children }: Omit<ArrivalProps, "id">) {
  const content = useRef<HTMLDivElement>(null);
  const around = useExpect();
  const [visit] = useState(() => newVisit(around));
  const shown = useRef(onShown);
  shown.current = onShown;
  useLayoutEffect(() => visit.begin(content.current!, () => shown.current?.()), [visit]);
  return (
    <ExpectContext value={visit.expect}>
      <div ref={content} className="arrival">
        {children}
      </div>
    </ExpectContext>
  );
}

function newVisit(around: Expect) {
  const draws: Draw[] = [];
  let expected = 0;
  let waits = true;
  let arrive = () => {};

  const expect: Expect = () => {
    expected++;
    return draw => {
      expected--;
      if (!waits) return draw();
      draws.push(draw);
      queueMicrotask(() => expected === 0 && arrive());
    };
  };

  function begin(content: HTMLElement, onShown: () => void) {
    const focused = document.activeElement as HTMLElement;
    const inside = content.contains(focused);
    const searching = inside && focused.matches("[type=search]");
    const typing = inside && !searching && focused.matches("input, select, textarea");
    const show = () => {
      waits = false;
      // What takes another's place begins at its top.
      if (content.previousSibling) content.closest("main")?.scrollTo(0, 0);
      while (content.previousSibling) content.previousSibling.remove();
      content.hidden = false;
    };
    // Who fills in a form is not kept waiting. A locked screen that comes back begins here once more.
    if (expected === 0 || typing || !waits) {
      show();
      return onShown();
    }
    content.hidden = true;
    let typed = "";
    const keep = (event: KeyboardEvent) => {
      if (event.defaultPrevented || !isTextKey(event)) return;
      typed += event.key;
      event.preventDefault();
    };
    if (searching) addEventListener("keydown", keep, true);

    const drawn = around(); // a part does not arrive before its page
    const end = (draw: Draw) => {
      arrive = () => {};
      clearTimeout(timer);
      drawn(() => {
        removeEventListener("keydown", keep, true);
        draw();
      });
    };
    const draw = () => {
      show();
      flushSync(() => draws.forEach(draw => draw()));
      if (inside && !content.contains(document.activeElement)) focused.focus();
      if (typed) document.execCommand("insertText", false, typed);
      flushSync(onShown);
    };
    arrive = () => end(draw);
    const timer = setTimeout(() => arrive(), PATIENCE_MS);
    return () => {
      if (waits) end(() => {});
      waits = false;
    };
  }
  return { expect, begin };
}
