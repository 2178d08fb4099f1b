// @vitest-environment jsdom
import { afterEach, expect, test, vi } from "vitest";
import { IdleClock } from "./lock";

afterEach(() => void vi.useRealTimers());

test("input keeps the screen open until the limit has passed once", () => {
  vi.useFakeTimers({ now: 1_000_000 });
  const clock = new IdleClock(60_000);
  vi.advanceTimersByTime(59_999);
  clock.input();
  expect(clock.left()).toBe(60_000);

  vi.setSystemTime(Date.now() + 3_600_000); // the computer slept
  clock.input();
  expect(clock.left()).toBe(0);
});

test("a clock that is set back doesn't keep the screen open for longer", () => {
  vi.useFakeTimers({ now: 10_000_000 });
  const clock = new IdleClock(60_000);
  vi.setSystemTime(1_000_000);
  expect(clock.left()).toBe(60_000);
  vi.advanceTimersByTime(60_000);
  expect(clock.left()).toBe(0);
});
