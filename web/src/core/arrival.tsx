import { createContext, type ReactNode, useContext, useLayoutEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { keysWait, writesText } from "./strokes";

type Draw = () => void;
/** Says that something is asked. What it returns is given the drawing of the answer, once that is here. */
type Expect = () => (draw: Draw) => void;

const ExpectContext = createContext<Expect>(() => draw => draw());
export const useExpect = () => useContext(ExpectContext);

/** For the field that has the focus when its page is in sight. A field that takes it before is not kept waiting. */
export function useFocusOnArrival<Field extends HTMLElement>() {
  const field = useRef<Field>(null);
  const expect = useExpect();
  useLayoutEffect(() => expect()(() => field.current?.focus()), [expect]);
  return field;
}

const PATIENCE_MS = 100;
const KEYS_PATIENCE_MS = 1000;

interface ArrivalProps {
  id?: string;
  onShown?(): void;
  children: ReactNode;
}

/**
 * Here the next page waits for its first answers. A change among what is in sight would lay out the window, and paint
 * much of it anew.
 */
let wings: HTMLElement;
const entrances = new WeakMap<Node, { stage: HTMLElement; letFocus?: () => HTMLElement | null }>();

/**
 * What `id` names, in sight when it is whole: its answers are here, and those to what its parts then asked. Until then,
 * though not for long, what was here before stays, so that a click changes the window once.
 */
export function Arrival({ id, ...visit }: ArrivalProps) {
  const ref = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const stage = ref.current!;
    wings ??= document.createElement("div");
    wings.hidden = true;
    if (!wings.isConnected) document.body.append(wings);
    stage.appendChild = <T extends Node>(content: T) => {
      entrances.set(content, { stage, letFocus: holdFocus() });
      return wings.appendChild(content);
    };
    // React has ended what it takes out, and what stays is its picture: its forms must not send themselves.
    stage.removeChild = <T extends Node>(content: T) => {
      if ((content as Node as HTMLElement).hidden) (content as Node as HTMLElement).remove();
      return content;
    };
    stage.addEventListener("submit", event => event.preventDefault());
  }, []);
  return (
    <div ref={ref} className="arrival">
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
  let late: (() => void) | undefined; // in sight before its answers: called when one of them is drawn

  const expect: Expect = () => {
    expected++;
    return draw => {
      expected--;
      if (waits) {
        draws.push(draw);
        queueMicrotask(() => expected === 0 && arrive());
      } else if (late) {
        flushSync(draw);
        late?.(); // unless what was drawn has ended it
      } else draw();
    };
  };

  function begin(content: HTMLElement, onShown: () => void) {
    const entrance = entrances.get(content);
    let wanted = entrance?.letFocus?.() ?? focusOwner();
    if (entrance) entrance.letFocus = undefined;
    const typing = content.contains(wanted) && wanted?.matches("input, select, textarea");
    const step = () => void (content.parentNode === wings && entrance!.stage.append(content));
    const show = () => {
      waits = false;
      step();
      while (content.previousSibling) content.previousSibling.remove();
      content.hidden = false;
    };
    const focusWanted = () => {
      if (content.contains(wanted) && !content.contains(document.activeElement)) wanted!.focus();
    };
    // Who fills in a form is not kept waiting. A locked screen that comes back begins here once more.
    if (expected === 0 || typing || !waits) {
      show();
      focusWanted();
      for (const draw of draws.splice(0)) around()(draw);
      return onShown();
    }
    content.hidden = true;
    let release = () => {};
    keysWait(() => new Promise<void>(done => (release = done)).then(() => writesText(document.activeElement)));
    // The field that they were typed for may come with a late answer; whoever points at something doesn't wait for it.
    const letKeysGo = () => {
      late = expected > 0 && !writesText(document.activeElement) ? letKeysGo : undefined;
      if (!late) release();
    };
    const giveUp = () => {
      late = undefined;
      release();
    };

    const drawn = around(); // a part does not arrive before its page
    const drawAll = () => flushSync(() => draws.splice(0).forEach(draw => draw()));
    const end = (draw: Draw) => {
      arrive = () => {};
      clearTimeout(timer);
      drawn(() => {
        draw();
        letKeysGo();
        if (!late) return;
        setTimeout(giveUp, KEYS_PATIENCE_MS);
        addEventListener("pointerdown", giveUp, { capture: true, once: true });
      });
    };
    const enter = () => {
      show();
      drawAll();
      focusWanted();
      flushSync(onShown);
    };
    arrive = () => {
      step();
      const letFocus = holdFocus();
      try {
        drawAll();
      } finally {
        wanted = letFocus() ?? wanted;
      }
      if (expected === 0) end(enter);
    };
    const timer = setTimeout(() => end(enter), PATIENCE_MS);
    return () => {
      if (waits) end(() => {});
      waits = false;
      giveUp(); // also when what is around it never arrives
    };
  }
  return { expect, begin };
}

/** What has the focus, or will have it, while nothing can take it. */
let focusOwner = () => document.activeElement as HTMLElement | null;

/** What is out of sight cannot take the focus. Answers how to end that, which tells what wanted it last. */
function holdFocus() {
  const { focus } = HTMLElement.prototype;
  const ownerBefore = focusOwner;
  let wanted: HTMLElement | null = null;
  focusOwner = () => wanted;
  HTMLElement.prototype.focus = function () {
    wanted = this;
  };
  return () => {
    HTMLElement.prototype.focus = focus;
    focusOwner = ownerBefore;
    return wanted;
  };
}
