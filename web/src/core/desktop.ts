import { type Backend, BackendError, type Place } from "./backend";
import { pickFile } from "./pick-file";
import { anyUnsaved, whenLeaving } from "./unsaved";

declare global {
  interface Window {
    webkit?: { messageHandlers?: { orvane?: { postMessage(message: string): Promise<never> } } };
  }
}

type Reply<T> = { ok: T } | { refused: string | { code: string; message: string } };

const shell = window.webkit?.messageHandlers?.orvane;
export const inProgram = !!shell;

async function post<T>(question: string): Promise<Reply<T>> {
  // Whatever the program answers comes as an error's text: Window::new_view says why.
  return JSON.parse(await shell!.postMessage(question).catch((error: Error) => error.message));
}

/** While this page was loading, the program answered what it asks first. */
const ahead = (shell ? post<[question: string, Reply<never>][]>("ahead") : Promise.resolve({ ok: [] })).then(reply =>
  "ok" in reply ? reply.ok : [],
);

async function ask<T>(message: object): Promise<T> {
  const question = JSON.stringify(message);
  const answers = await ahead;
  const [expected, answer] = answers.shift() ?? [];
  if (expected !== question) answers.length = 0; // any other question could make the remaining answers old ones
  const reply: Reply<T> = expected === question ? answer! : await post(question);
  if ("ok" in reply) return reply.ok;
  if (typeof reply.refused === "string") throw new BackendError("interno", reply.refused);
  throw new BackendError(reply.refused.code, reply.refused.message);
}

// The window asks before it closes.
addEventListener("orvane:close", event => {
  if (!anyUnsaved()) return;
  event.preventDefault();
  whenLeaving(() => ask({ shell: "close" }));
});

// Nothing is dropped here: a link would open in the page's place, without a question, and a 2 dropped on a 3 make 23.
for (const moment of ["dragenter", "dragover"] as const)
  addEventListener(moment, event => {
    event.preventDefault();
    event.dataTransfer!.dropEffect = "none";
  });

const paths = new WeakMap<Place, string>();

/** The program whose window shows this page. */
export const desktop: Backend = {
  kind: "desktop",
  call: (name, args: { path?: Place } & object) =>
    ask({ call: name, args: { ...args, path: args.path && paths.get(args.path) } }),

  async choosePlace(question) {
    const { title, filters = [] } = question;
    const path = await ask<string | null>(
      question.to === "save"
        ? { shell: "save_dialog", args: { title, filters, default_name: question.name } }
        : { shell: "open_dialog", args: { title, filters, directory: question.to === "folder" } },
    );
    if (path === null) return null;
    const place = { name: path.slice(path.lastIndexOf("/") + 1) };
    paths.set(place, path);
    return place;
  },
  pickFile,
  print(name) {
    const { title } = document;
    document.title = name; // which the PDF takes over
    return ask<void>({ shell: "print", args: { name } }).finally(() => (document.title = title));
  },
  copy: text => navigator.clipboard.writeText(text),
  stored: () => ask({ shell: "prefs" }),
  store: change => ask({ shell: "save_prefs", args: change }),
};
