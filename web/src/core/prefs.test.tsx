// @vitest-environment jsdom

import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { fakeBackend } from "./fake";
import { loadPrefs, PrefsProvider, type UiPrefs, usePrefs, withDefaults } from "./prefs";
import { type Session, SessionProvider } from "./session";
import { useStored } from "./stored";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

const fake = fakeBackend();

test("an older or missing entry gets the defaults of what it lacks or has wrong", async () => {
  expect(await loadPrefs()).toMatchObject({
    theme: "sistema",
    density: "comoda",
    sidebarCollapsed: false,
    companyAccents: {},
  });
  fake.stored = { theme: "oscuro", later: 1 };
  expect(await loadPrefs()).toMatchObject({ theme: "oscuro", extraModules: [] });
  fake.stored = { theme: "rosa", view: 3, extraModules: null, companyAccents: [], density: "compacta" };
  expect(await loadPrefs()).toEqual({ ...withDefaults({}), density: "compacta" });
});

test("each user finds his own figures", async () => {
  fake.stored = {};
  let stored!: ReturnType<typeof useStored<{ pay: number }>>;
  const Screen = () => ((stored = useStored("plan", { pay: 0 })), null);
  const root = createRoot(document.createElement("div"));
  const signIn = (uid: string) =>
    act(async () =>
      root.render(
        <SessionProvider value={{ session: { company: { uid: "c" }, user: { uid } } } as Session}>
          <Screen />
        </SessionProvider>,
      ),
    );
  await signIn("owner");
  await act(async () => stored[1]({ pay: 900_000 }));
  await signIn("buyer");
  expect(stored[0]).toEqual({ pay: 0 });
  await signIn("owner");
  expect(stored[0]).toEqual({ pay: 900_000 });
});

test("an old window doesn't undo what a newer one chose", async () => {
  fake.stored = {};
  let old!: ReturnType<typeof usePrefs>;
  const Screen = () => ((old = usePrefs()), null);
  const initial: UiPrefs = await loadPrefs();
  await act(async () =>
    createRoot(document.body).render(
      <PrefsProvider initial={initial}>
        <Screen />
      </PrefsProvider>,
    ),
  );

  fake.stored = { theme: "oscuro", extraModules: ["comprar"] }; // by the newer window
  await act(async () => old.setPrefs({ density: "compacta" }));
  expect(fake.stored).toEqual({ theme: "oscuro", extraModules: ["comprar"], density: "compacta" });
  expect(document.documentElement.dataset).toMatchObject({ theme: "dark", density: "compacta" });

  fake.stored = { ...fake.stored, extraModules: ["comprar", "comex"] };
  await act(async () => old.setPrefs(({ extraModules }) => ({ extraModules: [...extraModules, "analisis"] })));
  expect(fake.stored).toMatchObject({ extraModules: ["comprar", "comex", "analisis"] });
});
