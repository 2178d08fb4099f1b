// What every operation is written with.
import { normalizeText } from "../base";
import type { Note, Stretch, TimelineEntry } from "../base/api";
import { BackendError, type Handlers } from "../core/backend";
import { now } from "./state";

/** The operations of one area, under their commands' names. */
export type Operations = Partial<Handlers>;

export type Action<Args> = string | ((args: Args) => string);

/** An operation that writes. It is audited under `action`, and when it fails the state is put back. */
export const change = <Args, Answer>(
  action: Action<NoInfer<Args>>,
  work: (args: Args) => Answer,
): ((args: Args) => Answer) => Object.assign(work, { action });

/** The action of a command that makes a record when it is given no uid. */
export const saved = (entity: string) => (args: { uid?: string | null }) =>
  `${entity}.${args.uid ? "editar" : "crear"}`;

export function refuse(message: string, code = "validacion"): never {
  throw new BackendError(code, message);
}

/** `thing` comes with its article: "ese cliente". */
export const found = <T>(value: T | undefined, thing: string): T =>
  value ?? refuse(`No encontramos ${thing}.`, "no_encontrado");

export const byUid = <T extends { uid: string }>(list: T[], uid: string | null | undefined) =>
  list.find(one => one.uid === uid);

/** Trimmed; a blank one is none. */
export const text = (given: string | null | undefined) => given?.trim() || null;

export const required = (given: string | null | undefined, message: string, code = "validacion", most = Infinity) => {
  const kept = text(given);
  return kept && kept.length <= most ? kept : refuse(message, code);
};

/** A number that was not given is within any limits. */
export const within = (value: number | null | undefined, least: number, most: number) =>
  (value ?? least) >= least && (value ?? most) <= most;

export const warning = (text: string): Note => ({ code: null, severity: "aviso", text });

export const voidReason = (reason: string) => required(reason, "Escribe el motivo de la anulación.", "motivo");

/** The listed members of a form as they are kept. */
export const texts = <Key extends string>(form: Partial<Record<NoInfer<Key>, string | null>>, keys: readonly Key[]) =>
  Object.fromEntries(keys.map(key => [key, text(form[key])])) as Record<Key, string | null>;

/**
 * As the program's lists search: every word, whatever the case and accents, and a number also without its zeros. On a
 * Spanish keyboard a reader's hyphen is an apostrophe.
 */
export function finds(query: string | null | undefined, ...held: (string | null | undefined)[]) {
  const plain = (text: string) => normalizeText(text).replaceAll("'", "-");
  const all = plain(held.join(" "));
  const unpadded = all.replace(/-0+(?=\d)/g, "-");
  return plain(query ?? "")
    .split(" ")
    .every(word => all.includes(word) || unpadded.includes(word));
}

/** What a list's command answers of its rows. */
export const stretchOf = <T>(rows: T[], stretch: Stretch | null | undefined) =>
  stretch ? rows.slice(stretch.from, stretch.from + stretch.count) : rows;

export const sameText = (a: string, b: string) => normalizeText(a) === normalizeText(b);

const inSpanish = new Intl.Collator("es").compare;

/** A copy in the order of a text. */
export const sorted = <T>(list: readonly T[], key: (one: T) => string) =>
  [...list].sort((a, b) => inSpanish(key(a), key(b)));

/** Within a day, the one that was made later. */
export const newestFirst = <T extends { issue_date: string }>(list: readonly T[]) =>
  sorted(list, one => one.issue_date).reverse();

/** Adds to a record's history. */
export const tell = (record: { timeline: TimelineEntry[] }, text: string) =>
  void record.timeline.push({ at: now(), text });

export const fromBase64 = (base64: string) => Uint8Array.from(atob(base64), byte => byte.charCodeAt(0));

export const inProgram = () => !!window.webkit?.messageHandlers?.orvane;

/** The program's window asks where to save, and tells how it ended. A browser tells nothing. */
export async function download(content: BlobPart, type: string, name: string) {
  const href = URL.createObjectURL(new Blob([content], { type }));
  Object.assign(document.createElement("a"), { href, download: name }).click();
  setTimeout(() => URL.revokeObjectURL(href), 5000);
  if (!inProgram()) return null;
  const written = await new Promise(answer => {
    addEventListener("orvane:not-saved", () => answer(false), { once: true });
    addEventListener("orvane:download-ended", () => answer(true), { once: true });
  });
  return written ? null : refuse("El archivo no se guardó.", "archivo");
}
