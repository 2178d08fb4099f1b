import { type RefObject, useEffect, useEffectEvent } from "react";
import { flushSync } from "react-dom";

// A hurried hand holds a key too long, clicks twice, and types ahead of the page.

const CONTROL = "button, a, label, input, select, textarea, summary, [role=option], [role=row]";
/** What is clicked twice on purpose: arrows that step, and fields. */
const REPEATABLE = ".icon-button, label, input, select, textarea, summary";

const swallow = (event: Event) => {
  event.preventDefault();
  event.stopImmediatePropagation();
};

/** A key that repeats, and the second click of a double click, start and confirm nothing. Called once for the page. */
export function steadyHand() {
  addEventListener("keydown", event => event.repeat && commands(event) && swallow(event), true);
  addEventListener("keydown", readCode, true);
  addEventListener("focusout", () => waiting > 0 || release(), true);
  addEventListener("keydown", event => stutters(event) && swallow(event), true);

  let first: Element | null = null;
  const second = (event: MouseEvent) => {
    const target = event.target as Element;
    const control = target.closest(CONTROL);
    if (event.detail <= 1 && event.type === "mousedown") first = control ?? target;
    const meant = (control ?? target) === first && (!control || control.matches(REPEATABLE));
    if (event.detail > 1 && !meant) swallow(event);
  };
  addEventListener("mousedown", second, true);
  addEventListener("click", second, true);
  clickWhatMoved();
}

const TREMBLE_PX = 4;

/** The field that a press leaves may complain or pick, and so push the pressed control from under the pointer. */
function clickWhatMoved() {
  let press: { control: HTMLElement; top: number; x: number; y: number } | null = null;
  addEventListener("mousedown", ({ target, button, x, y }) => {
    const control = (target as Element).closest<HTMLElement>("button, a, label, summary");
    press = control && button === 0 ? { control, top: control.getBoundingClientRect().top, x, y } : null;
  });
  addEventListener("mouseup", ({ target, x, y }) => {
    if (!press) return;
    const { control, top } = press;
    const still = Math.hypot(x - press.x, y - press.y) <= TREMBLE_PX;
    press = null;
    const moved = control.isConnected && control.getBoundingClientRect().top !== top;
    if (still && moved && !control.contains(target as Node)) control.click();
  });
}

const STUTTER_MS = 400;
let entered: { at: number; dialog: Element | null } | null = null;

/** An Enter right after the one that ended a dialog would open it again. */
function stutters({ key, timeStamp, target }: KeyboardEvent) {
  const ended = entered?.dialog?.isConnected === false && timeStamp - entered.at < STUTTER_MS;
  const again = key === "Enter" && ended && target instanceof HTMLButtonElement;
  const dialog = again ? entered!.dialog : target instanceof Element ? target.closest("dialog") : null;
  entered = key === "Enter" ? { at: timeStamp, dialog } : null;
  return again;
}

function commands({ key, ctrlKey, metaKey, altKey, target }: KeyboardEvent) {
  const withControl = ctrlKey || metaKey;
  if (key === "Enter") return withControl || !(target instanceof HTMLTextAreaElement);
  if (key === " ") return target instanceof HTMLButtonElement;
  return key === "Escape" || (withControl && ["Delete", "k", "b"].includes(key)) || (altKey && key === "n");
}

/** A text, a key that writes none, or what a barcode reader read. */
type Stroke = string | KeyboardEventInit | { read: string };
const isCode = (stroke: Stroke) => typeof stroke === "object" && "read" in stroke;
const WAITING_KEYS = ["Enter", "Tab", "Backspace", "Delete", "ArrowDown", "ArrowUp"];
let strokes: Stroke[] = [];
let waiting = 0;

function keep(event: Event) {
  if (event instanceof KeyboardEvent) {
    const { key, ctrlKey, metaKey, shiftKey } = event;
    if (!WAITING_KEYS.includes(key)) return;
    strokes.push({ key, ctrlKey, metaKey, shiftKey });
  } else if (event instanceof InputEvent && event.cancelable && event.data) strokes.push(event.data);
  else return;
  swallow(event);
}

/**
 * What is typed while `work` goes on waits for it, and then goes where the focus is by then, after `first`.
 * When the work answers false, what it was typed for never came, and it is dropped; a code stands for itself.
 */
export async function keysWait(work: () => Promise<boolean>, first?: KeyboardEventInit) {
  if (first) strokes.unshift(first);
  const events = ["keydown", "beforeinput"];
  if (waiting++ === 0) for (const name of events) addEventListener(name, keep, true);
  let meant = false;
  try {
    meant = await work();
  } finally {
    while (!meant && strokes.length > 0 && !isCode(strokes[0]!)) strokes.shift();
    if (--waiting === 0) for (const name of events) removeEventListener(name, keep, true);
    play();
  }
}

function play(...more: Stroke[]) {
  strokes.push(...more);
  while (waiting === 0 && strokes.length > 0) {
    strike(strokes.shift()!);
    flushSync(() => {}); // the next one meets what this one did
  }
}

function strike(stroke: Stroke) {
  if (typeof stroke === "string") return void document.execCommand("insertText", false, stroke);
  if ("read" in stroke) return void keysWait(() => giveCode(stroke.read));
  const target = document.activeElement ?? document.body;
  if (!target.dispatchEvent(new KeyboardEvent("keydown", { ...stroke, bubbles: true, cancelable: true }))) return;
  if (stroke.key === "Backspace") document.execCommand("delete");
  if (stroke.key === "Tab") {
    const stops = tabStops(target.closest("dialog") ?? document);
    stops[stops.indexOf(target as HTMLElement) + (stroke.shiftKey ? -1 : 1)]?.focus();
  }
}

// A barcode reader is a hand too, only faster, and ends with Enter. Its code belongs to the document that is being
// written, whatever has the focus.

const READER_MS = 25; // from most of its keys to the next: no hand keeps that up for a whole code
const PAUSE_MS = 200; // at most, when the computer is busy
const CODE = /^(\d{8,14}|(?=.*\d)(?=.*[A-Z])[A-Z\d-]{6,})$/;
const USUAL_CODE = /^(\d{8}|\d{12,13})$/;

type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;
const isField = (target: EventTarget | null): target is Field =>
  target instanceof Element && target.matches("input, textarea, select");
const hasCaret = (target: EventTarget | null): target is HTMLInputElement =>
  isField(target) && "selectionStart" in target && target.selectionStart !== null;

/** What was typed in one go and may be a code. */
const newBurst = (at = 0) => ({
  text: "",
  at,
  quick: 0, // keys that came at a reader's pace
  paused: 0, // where the last halt was: the computer's, or between a hand and the reader
  held: "", // what the page still waits for
  field: null as EventTarget | null,
  undo: new Map<EventTarget, () => void>(),
});
let burst = newBurst();
let pause: ReturnType<typeof setTimeout>;
let reading = false; // after one code another one is likely

function readCode(event: KeyboardEvent) {
  const { key, timeStamp, repeat, ctrlKey, metaKey, altKey, target } = event;
  if (key === "Shift" || !event.isTrusted) return; // what is played back was read before
  const gap = timeStamp - burst.at;
  const follows = !repeat && gap < PAUSE_MS;
  if (follows && key === "Enter" && burst.quick * 2 > burst.text.length && CODE.test(codeOf(burst))) {
    swallow(event);
    return endCode();
  }
  const mayBeCode = /^[A-Z\d-]$/.test(key) && !ctrlKey && !metaKey && !altKey;
  if (!follows || !mayBeCode) {
    release();
    burst = newBurst(timeStamp);
  }
  if (!mayBeCode) return;
  if (gap > 0 && gap < READER_MS) burst.quick++; // what a program types for the user, as dictation does, comes at once
  if (gap > 2 * READER_MS) burst.paused = burst.text.length;
  burst.text += key;
  burst.at = timeStamp;
  // Two keys at once are a quick hand's too, which must see them at once.
  const reader = burst.quick * 2 > burst.text.length - (burst.held ? 1 : 0);
  const likely = (waiting > 0 || (reading && !follows)) && hasCaret(target);
  if (!reader && !likely) {
    release();
    return remember(target);
  }
  swallow(event);
  burst.held += key;
  burst.field = target;
  wait(reader ? PAUSE_MS : READER_MS);
}

function wait(milliseconds: number) {
  clearTimeout(pause);
  pause = setTimeout(() => (waiting > 0 ? wait(milliseconds) : release()), milliseconds);
}

/** Gives the page what was kept from it. */
function release() {
  const { held, field } = burst;
  if (!held) return;
  clearTimeout(pause);
  burst.held = "";
  reading = false;
  if (waiting > 0) return void strokes.push(held);
  if (!hasCaret(field)) return;
  remember(field);
  field.setRangeText(held, field.selectionStart!, field.selectionEnd!, "end");
  tell(field);
}

/** Without what a hand typed right before it. */
function codeOf({ text, paused }: typeof burst) {
  const rest = text.slice(paused);
  return CODE.test(rest) && !USUAL_CODE.test(text) ? rest : text;
}

function endCode() {
  clearTimeout(pause);
  const { text, undo } = burst;
  const read = codeOf(burst);
  burst = newBurst();
  reading = true;
  for (const takeBack of undo.values()) takeBack();
  const typed = text.slice(0, -read.length);
  play(...(typed ? [typed] : []), { read });
}

function remember(field: EventTarget | null) {
  if (!isField(field) || burst.undo.has(field)) return;
  const { value } = field;
  const caret = hasCaret(field) && ([field.selectionStart, field.selectionEnd] as const);
  burst.undo.set(field, () => {
    if (field.value === value) return;
    write(field, value);
    if (caret) (field as HTMLInputElement).setSelectionRange(...caret);
  });
}

function write(field: Field, value: string) {
  // Past React, which would take the text for its own.
  Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), "value")!.set!.call(field, value);
  tell(field);
}

/** The field's owner hears of its new text as of a key. */
function tell(field: Field) {
  field.dispatchEvent(new Event(field instanceof HTMLSelectElement ? "change" : "input", { bubbles: true }));
  flushSync(() => {});
}

interface Taker {
  place: RefObject<Element | null>;
  take(code: string): Promise<boolean>;
}
const takers = new Set<Taker>();

/** As long as `place` is in front, `take` gets every code that is read. It answers as the work of `keysWait` does. */
export function useCodes(place: Taker["place"], take?: Taker["take"]) {
  const latest = useEffectEvent((code: string) => take!(code));
  const takes = !!take;
  useEffect(() => {
    const taker: Taker = { place, take: code => latest(code) };
    if (takes) takers.add(taker);
    return () => void takers.delete(taker);
  }, [takes, place]);
}

async function giveCode(code: string) {
  const field = document.activeElement;
  if (isField(field) && field.dataset.holds === "code") {
    write(field, code);
    strike({ key: "Tab" });
    return true;
  }
  const front = [...document.querySelectorAll("dialog[open]")].at(-1) ?? document;
  for (const { place, take } of takers)
    if (front.contains(place.current) && place.current!.getClientRects().length > 0) return take(code);
  throw new Error("Aquí el lector de códigos no escribe nada. Úsalo en una venta u otro documento con productos.");
}

export const tabStops = (within: ParentNode) =>
  [...within.querySelectorAll<HTMLElement>("a[href], button, input, select, textarea, [tabindex]")].filter(
    element => element.tabIndex >= 0 && !element.matches(":disabled") && element.getClientRects().length > 0,
  );
