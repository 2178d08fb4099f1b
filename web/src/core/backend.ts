import type { Commands } from "../base/api";

/** All contact with the outside. The desktop program, the demonstration and a test's fake are three of them. */
export interface Backend {
  kind: "desktop" | "demo";
  call<Name extends Command>(name: Name, args: Args<Name>): Promise<Answer<Name>>;
  /** Null when the user closes the dialog. */
  choosePlace(question: PlaceQuestion): Promise<Place | null>;
  /** A file that the page reads by itself. `accept` as in a file input: ".csv,.txt". */
  pickFile(accept: string): Promise<File | null>;
  /** Prints what the page shows to paper; a PDF is proposed under `name`. Answers once the pages have left. */
  print(name: string): Promise<void>;
  copy(text: string): Promise<void>;
  /** What this computer remembers, for all its windows. */
  stored(): Promise<Stored>;
  /** Changes only the given keys, so that two windows don't undo each other. Answers the whole. */
  store(change: Stored): Promise<Stored>;
  /** A legal figure from a package of rules, and where it is from. The desktop program has no package. */
  ruleValue?(code: string): { value: number; source: string } | null;
}

export type Command = keyof Commands;
export type Answer<Name extends Command> = Commands[Name]["answer"];
export type Args<Name extends Command> = WithPlace<Commands[Name]["args"]>;
type WithPlace<Given> = { [Key in keyof Given]: Key extends "path" ? Place : Given[Key] };

/** A back end written in the page: one function for every command. */
export type Handlers = { [Name in Command]: (args: Args<Name>) => Answer<Name> | Promise<Answer<Name>> };

export type Stored = Record<string, unknown>;

/** A file or folder that the user chose, to give to a command as its `path`. Only the back end knows where it is. */
export interface Place {
  name: string;
  /** The content, where the back end is in the page. */
  file?: File;
}

type PlaceQuestion = { title: string; filters?: { name: string; extensions: string[] }[] } & (
  | { to: "open" | "folder" }
  | { to: "save"; name: string }
);

export class BackendError extends Error {
  constructor(
    readonly code: string,
    message: string,
  ) {
    super(message);
  }
}

/** What the web view says, in English, of a chosen file that is gone or may not be read. */
const isFileError = (error: unknown) =>
  error instanceof DOMException && ["NotFoundError", "NotReadableError"].includes(error.name);

/** The text that a screen shows for anything it caught. */
export function errorText(error: unknown) {
  if (isFileError(error)) return "No se pudo leer el archivo: revisa que siga en su carpeta y que puedas abrirlo.";
  return error instanceof Error ? error.message : String(error);
}

/** The one in use. It is replaced only together with everything that the window shows. */
export let backend: Backend;

export function setBackend(next: Backend) {
  backend = next;
}

/** Commands without arguments are called by their name alone. */
type Given<Name extends Command> = {} extends Args<Name> ? [args?: Args<Name>] : [args: Args<Name>];

export async function call<Name extends Command>(name: Name, ...[args]: Given<Name>): Promise<Answer<Name>> {
  try {
    return await backend.call(name, args ?? ({} as Args<Name>));
  } catch (error) {
    if (error instanceof BackendError && ["inicio_sesion", "sin_permiso"].includes(error.code)) sessionDoubted?.();
    throw error;
  }
}

let sessionDoubted: (() => void) | undefined;

/** `listener` hears of a refusal for who the user is: another window may have changed that. */
export function onSessionDoubted(listener: () => void) {
  sessionDoubted = listener;
  return () => void (sessionDoubted = undefined);
}

/** The program answers one call at a time, so a new screen gets this long for its own before anything else asks. */
export const SCREEN_FIRST_MS = 500;
