// @vitest-environment jsdom

import { expect, test, vi } from "vitest";
import type { CurrencyRow } from "../../base/api";
import { fakeBackend } from "../../core/fake";
import { click, draw, labelled, type } from "../../ui/testing";
import Currencies from "./currencies";

test("on a page that stays open, each day's exchange rate is noted under its own day", async () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  const { calls } = fakeBackend({ currencies: () => [{ code: "USD", name: "Dólar" } as CurrencyRow], rates: () => [] });
  await draw(<Currencies />, ["config.editar"]);
  for (const [day, rate] of [
    [1, "950"],
    [2, "951,5"],
  ] as const) {
    vi.setSystemTime(new Date(2026, 0, day, 18));
    await type(labelled("Pesos por 1 unidad"), rate);
    await click("Guardar");
  }
  expect(calls.filter(([name]) => name === "set_rate").map(([, rate]) => rate)).toMatchObject([
    { date: "2026-01-01", rateE6: 950_000_000 },
    { date: "2026-01-02", rateE6: 951_500_000 },
  ]);
});
