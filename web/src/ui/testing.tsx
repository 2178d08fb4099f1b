// For tests that draw screens without a window. The file that imports this begins with `// @vitest-environment jsdom`.

import { act, type ReactNode } from "react";
import { createRoot, type Root } from "react-dom/client";
import { afterEach } from "vitest";
import type { Right } from "../base/api";
import { PrefsProvider, withDefaults } from "../core/prefs";
import { type Session, SessionProvider } from "../core/session";
import { LeaveQuestion } from "./forms";
import { keepStrokes } from "./strokes";
import { ToastProvider } from "./toasts";

// What jsdom lacks; the real window's tests see the real things.
Object.assign(globalThis, {
  IS_REACT_ACT_ENVIRONMENT: true,
  ResizeObserver: class {
    observe() {}
    disconnect() {}
  },
});
Object.assign(HTMLElement.prototype, { showPopover() {}, hidePopover() {}, scrollIntoView() {} });
Object.assign(HTMLDialogElement.prototype, {
  showModal(this: HTMLElement) {
    this.setAttribute("open", "");
  },
  close() {},
});

keepStrokes();

let root: Root | undefined;
afterEach(() => {
  act(() => root?.unmount());
  root = undefined;
  document.body.replaceChildren();
});

/** Draws `content` for a user with these rights; drawn again, it keeps its state. */
export function draw(content: ReactNode, rights: Right[] = []) {
  root ??= createRoot(document.body.appendChild(document.createElement("div")));
  const session = { session: { company: { uid: "c" } }, can: right => rights.includes(right) } as Session;
  return act(async () =>
    root!.render(
      <PrefsProvider initial={withDefaults({})}>
        <SessionProvider value={session}>
          <ToastProvider>
            {content}
            <LeaveQuestion />
          </ToastProvider>
        </SessionProvider>
      </PrefsProvider>,
    ),
  );
}

export const field = (label: string) => document.querySelector<HTMLInputElement>(`[aria-label="${label}"]`)!;
export const labelled = (text: string) =>
  [...document.querySelectorAll("label")].find(label => label.textContent === text)!.control as HTMLInputElement;
export const button = (text: string) =>
  [...document.querySelectorAll("button")].find(({ textContent }) => textContent?.startsWith(text))!;
export const click = (text: string) => act(async () => button(text).click());

export const press = (key: string, more: KeyboardEventInit = {}) =>
  act(async () => {
    document.activeElement!.dispatchEvent(
      new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true, ...more }),
    );
  });

/** Waits for nothing to be drawn, before or after. */
export function typeNow(input: HTMLInputElement, text: string) {
  input.focus();
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")!.set!.call(input, text);
  input.dispatchEvent(new Event("input", { bubbles: true }));
}
export const type = (input: HTMLInputElement, text: string) => act(async () => typeNow(input, text));

/** Lets the pause after a keystroke pass. */
export const settle = () => act(() => new Promise<void>(done => setTimeout(done, 150)));
