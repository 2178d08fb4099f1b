// @vitest-environment jsdom

import { act } from "react";
import { expect, test, vi } from "vitest";
import { BackendError } from "../core/backend";
import { type Action, type Load, useAction, useLoad } from "./hooks";
import { draw } from "./testing";
import { useToast } from "./toasts";

/** Calls that are answered by hand. */
function answers<T>() {
  const waiting: { resolve(value: T): void; reject(error: unknown): void }[] = [];
  return { waiting, read: vi.fn(() => new Promise<T>((resolve, reject) => waiting.push({ resolve, reject }))) };
}

test("useLoad shows the newest answer, whichever comes last", async () => {
  const { waiting, read } = answers<string>();
  let load!: Load<string>;
  const Screen = ({ query }: { query: string }) => ((load = useLoad(read, [query])), null);

  await draw(<Screen query="a" />);
  await draw(<Screen query="ab" />);
  await act(async () => waiting[1]!.resolve("of ab"));
  await act(async () => waiting[0]!.resolve("of a"));
  expect(load).toMatchObject({ data: "of ab", loading: false, error: null });

  await act(async () => {
    load.reload();
  });
  expect(load).toMatchObject({ data: "of ab", loading: true });
  await act(async () => load.set("from a command"));
  await act(async () => waiting[2]!.resolve("too old"));
  expect(load.data).toBe("from a command");

  await act(async () => {
    load.reload();
  });
  await act(async () => waiting[3]!.reject(new BackendError("base_de_datos", "No queda espacio en el disco")));
  expect(load).toMatchObject({ data: undefined, error: "No queda espacio en el disco", loading: false });
});

test("a command's answer to an earlier question does not replace the newer one, which is read again", async () => {
  const { waiting, read } = answers<string>();
  let load!: Load<string>;
  const Screen = ({ month }: { month: string }) => ((load = useLoad(read, [month])), null);

  await draw(<Screen month="march" />);
  await act(async () => waiting[0]!.resolve("march"));
  const importMarch = load.set;
  await draw(<Screen month="april" />);
  expect(load).toMatchObject({ data: "march", answered: false });
  const fromTheOldScreen = load.set; // which still shows March
  await act(async () => waiting[1]!.resolve("april"));
  expect(load).toMatchObject({ data: "april", answered: true });

  for (const [turn, set] of [importMarch, fromTheOldScreen].entries()) {
    await act(async () => set("march, imported"));
    expect(load.data).toMatch(/^april/);
    await act(async () => waiting[2 + turn]!.resolve(`april ${turn}`));
    expect(load.data).toBe(`april ${turn}`);
  }
  await act(async () => load.set("april, imported"));
  expect(load.data).toBe("april, imported");
  expect(read).toHaveBeenCalledTimes(4);
});

test("useAction runs once at a time and keeps what went wrong", async () => {
  const { waiting, read } = answers<void>();
  let pay!: Action<[]>;
  const Screen = () => ((pay = useAction(read, { done: "Pagado." })), null);
  await draw(<Screen />);

  await act(async () => {
    pay.run();
    pay.run();
  });
  expect(read).toHaveBeenCalledTimes(1);
  expect(pay.busy).toBe(true);
  await act(async () => waiting[0]!.reject(new BackendError("validacion", "Monto no válido")));
  expect(pay).toMatchObject({ busy: false, error: "Monto no válido" });

  await act(async () => {
    pay.run();
  });
  expect(pay.error).toBeNull();
  await act(async () => waiting[1]!.resolve());
  expect(document.body.textContent).toContain("Pagado.");
});

test("an action that fails after its screen is gone tells it", async () => {
  const { waiting, read } = answers<void>();
  let backup!: Action<[]>;
  const Screen = () => ((backup = useAction(read)), null);
  await draw(<Screen />);
  await act(async () => void backup.run());
  await draw(null);
  await act(async () => waiting[0]!.reject(new Error("No queda espacio")));
  expect(document.querySelector(".toast.danger")?.textContent).toBe("No queda espacio");
});

test("good news does not pile up, and pushes no bad news away", async () => {
  let toast!: ReturnType<typeof useToast>;
  function Screen() {
    toast = useToast();
    return null;
  }
  await draw(<Screen />);
  await act(async () => {
    for (const text of ["No se guardó", "No se guardó"]) toast("danger", text);
    for (const text of ["Uno", "Dos", "Tres", "Cuatro"]) toast("success", text);
  });
  const shown = [...document.querySelectorAll(".toast")].map(toast => toast.textContent);
  expect(shown).toEqual(["No se guardó", "Tres", "Cuatro"]);
});
