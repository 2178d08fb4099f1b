import type { Commands } from "../base/api";

/** All contact with the outside. The desktop program, the demonstration and a test's fake are three of them. */
export interface Backend {
  kind: "desktop" | "demo";
  /** If another window has changed since what `shown` is, the back end refuses. */
  call<Name extends Command>(name: Name, args: Args<Name>, shown?: Shown): Promise<Answer<Name>>;
  /** Null when the user closes the dialog. */
  choosePlace(question: PlaceQuestion): Promise<Place | null>;
  /** A file that the page reads by itself. `accept` as in a file input: ".csv,.txt". */
  pickFile(accept: string): Promise<File | null>;
  /** Prints what the page shows to paper; a PDF is proposed under `name`. Answers once the pages have left. */
  print(name: string): Promise<void>;
  copy(text: string): Promise<void>;
  /** The program's window keeps its clicks as long as what was typed before them is not in its place. */
  holdClicks?(hold: boolean): void;
  /** What this computer remembers, for all its windows. */
  stored(): Promise<Stored>;
  /** Changes only the given keys, so that two windows don't undo each other. Answers the whole. */
  store(change: Stored): Promise<Stored>;
  /** A legal figure from a package of rules, and where it is from. The desktop program has no package. */
  ruleValue?(code: string): { value: number; source: string } | null;
}

/** A record that an earlier call answered, alone or in a list. */
export type Shown = object | null | undefined;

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

/** What the user decided by is no longer so. He may decide the same again, once he has read it. */
export const isOutdated = (error: unknown) => error instanceof BackendError && error.code === "cambiado";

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

type Decision =
  "save" | "update" | "rename" | "set" | "mark" | "convert" | "effect" | "issue" | "emit" | "void" | "close" | "reopen";

/** These must name the record that they replace, null if it is new, or whose state they decide as the user sees it. */
type Saving = Exclude<
  Extract<Command, `${Decision}_${string}`>,
  "save_report_file" | "set_business_logo" | "set_password" | "set_rate" | "set_window_title"
>;

/** Commands without arguments are called by their name alone. */
type Given<Name extends Command> = Name extends Saving
  ? [args: Args<Name>, shown: Shown]
  : {} extends Args<Name>
    ? [args?: Args<Name>, shown?: Shown]
    : [args: Args<Name>, shown?: Shown];

export async function call<Name extends Command>(name: Name, ...[args, shown]: Given<Name>): Promise<Answer<Name>> {
  try {
    return await backend.call(name, args ?? ({} as Args<Name>), shown);
  } catch (error) {
    if (isOutdated(error)) tellChangedElsewhere();
    if (error instanceof BackendError && ["inicio_sesion", "sin_permiso"].includes(error.code))
      dispatchEvent(new Event(SESSION_DOUBTED));
    throw error;
  }
}

/** The program's window tells it at once, for what may follow also while the user is typing. */
export const SAVED_ELSEWHERE = "orvane:saved-elsewhere";
/** What the screens show is old: they read it again. */
export const CHANGED_ELSEWHERE = "orvane:changed-elsewhere";
/** Who works here, and what he may do, is read again. */
export const SESSION_DOUBTED = "orvane:session-doubted";

/** Another window has changed something, and that may be anything. */
export function tellChangedElsewhere() {
  for (const name of [CHANGED_ELSEWHERE, SESSION_DOUBTED]) dispatchEvent(new Event(name));
}

/** The program answers one call at a time, so a new screen gets this long for its own before anything else asks. */
export const SCREEN_FIRST_MS = 500;
