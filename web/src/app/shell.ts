import type { Commands } from "./api";

// All contact with the window that shows the page: commands, dialogs, printing, clipboard, preferences.

declare global {
  interface Window {
    webkit?: { messageHandlers: { orvane: { postMessage(message: string): Promise<string> } } };
  }
}

export class BackendError extends Error {
  constructor(
    readonly code: string,
    message: string,
  ) {
    super(message);
  }
}

/** The text that a screen shows for anything it caught. */
export function errorText(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}

type Reply = { ok: unknown } | { refused: string | { code: string; message: string } };

async function ask(message: object): Promise<unknown> {
  const shell = window.webkit?.messageHandlers.orvane;
  if (!shell) throw new BackendError("interno", "Esta página funciona dentro del programa ORVANE ERP.");
  const reply: Reply = JSON.parse(await shell.postMessage(JSON.stringify(message)));
  if ("ok" in reply) return reply.ok;
  if (typeof reply.refused === "string") throw new BackendError("interno", reply.refused);
  throw new BackendError(reply.refused.code, reply.refused.message);
}

/** Commands without arguments are called by their name alone. */
type Args<Name extends keyof Commands> = {} extends Commands[Name]["args"]
  ? [args?: Commands[Name]["args"]]
  : [args: Commands[Name]["args"]];

export function call<Name extends keyof Commands>(
  name: Name,
  ...[args]: Args<Name>
): Promise<Commands[Name]["answer"]> {
  return ask({ call: name, args: args ?? {} }) as Promise<Commands[Name]["answer"]>;
}

export interface FileFilter {
  name: string;
  extensions: string[];
}

/** The path that the user chose, or null when he closed the dialog. */
export function openDialog(options: { title: string; filters?: FileFilter[]; directory?: boolean }) {
  return ask({ shell: "open_dialog", args: { filters: [], directory: false, ...options } }) as Promise<string | null>;
}

export function saveDialog(options: { title: string; default_name: string; filters?: FileFilter[] }) {
  return ask({ shell: "save_dialog", args: { filters: [], ...options } }) as Promise<string | null>;
}

export const printPage = () => ask({ shell: "print" });

export const copyText = (text: string) => navigator.clipboard.writeText(text);

/** The preferences of this computer, which all windows share: the shell merges what each one changes. */
export const readPrefs = () => ask({ shell: "prefs" });
export const savePrefs = (change: object) => ask({ shell: "save_prefs", args: change });
