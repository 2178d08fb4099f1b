import { type Args, type Backend, type Command, type Handlers, type Stored, setBackend } from "./backend";

/** For tests: puts a back end in use that answers from `handlers`, and null to the rest. Both may be changed later. */
export function fakeBackend(handlers: Partial<Handlers> = {}) {
  const fake = { handlers, calls: [] as [Command, unknown][], stored: {} as Stored };
  setBackend({
    kind: "desktop",
    call: (async (name: Command, args: Args<Command>) => {
      fake.calls.push([name, args]);
      return fake.handlers[name]?.(args as never) ?? null;
    }) as Backend["call"],
    choosePlace: async () => null,
    pickFile: async () => null,
    print: async () => {},
    copy: async () => {},
    stored: async () => fake.stored,
    store: async change => Object.assign(fake.stored, change),
  });
  return fake;
}
