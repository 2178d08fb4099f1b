// @vitest-environment jsdom

import { act } from "react";
import { beforeEach, expect, test, vi } from "vitest";
import { Arrival } from "../core/arrival";
import { Loaded, useLoad } from "./hooks";
import { draw } from "./testing";

let answer: (text: string) => void;
const pressed = vi.fn();

function Page({ name }: { name: string }) {
  const page = useLoad(() => new Promise<string>(done => (answer = done)), []);
  return (
    <form>
      {name === "search" && <input autoFocus />}
      <Loaded from={page}>
        {text => (
          <button type="submit" onClick={pressed}>
            {text}
          </button>
        )}
      </Loaded>
    </form>
  );
}

const visit = (name: string) =>
  draw(
    <Arrival id={name}>
      <Page name={name} />
    </Arrival>,
  );
const answered = (text: string) => act(async () => answer(text));
const inSight = () =>
  [...document.querySelectorAll("form")].filter(form => !form.closest("[hidden]")).map(form => form.textContent);

beforeEach(() => {
  vi.useFakeTimers();
});

test("a page stays in sight, but does nothing any more, until the next one has its answers", async () => {
  await visit("one");
  await answered("Guardar");
  expect(inSight()).toEqual(["Guardar"]);

  await visit("two");
  expect(inSight()).toEqual(["Guardar"]);
  const submitted = new SubmitEvent("submit", { bubbles: true, cancelable: true });
  document.querySelector("button")!.click();
  document.querySelector("form")!.dispatchEvent(submitted);
  expect(pressed).not.toHaveBeenCalled();
  expect(submitted.defaultPrevented).toBe(true);

  await answered("Otra");
  expect(inSight()).toEqual(["Otra"]);
});

test("a field that takes the keys is there at once", async () => {
  await visit("one");
  await answered("uno");
  await visit("search");
  expect(inSight()).not.toContain("uno");
  expect(document.activeElement!.matches("input")).toBe(true);
});

test("nobody waits long for a slow answer, nor for a page that he has left again", async () => {
  await visit("one");
  await answered("uno");
  await visit("two");
  await visit("three");
  expect(inSight()).toEqual(["uno"]);
  await act(async () => void vi.advanceTimersByTime(100));
  expect(inSight()).toHaveLength(1);
  expect(inSight()[0]).not.toBe("uno");
  await answered("tres");
  expect(inSight()).toEqual(["tres"]);
});
