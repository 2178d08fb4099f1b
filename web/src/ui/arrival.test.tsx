// @vitest-environment jsdom

import { act, useEffect } from "react";
import { beforeEach, expect, test, vi } from "vitest";
import { Arrival } from "../core/arrival";
import { Loaded, useLoad } from "./hooks";
import { draw } from "./testing";

let answer: (text: string) => void;
const pressed = vi.fn();
const heard = vi.fn();

function Page({ name }: { name: string }) {
  const page = useLoad(() => new Promise<string>(done => (answer = done)), []);
  useEffect(() => {
    const hear = () => heard(name);
    addEventListener("keydown", hear);
    return () => removeEventListener("keydown", hear);
  }, [name]);
  return (
    <form>
      {name === "form" && <input autoFocus />}
      {name === "search" && <input type="search" autoFocus />}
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
  dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", ctrlKey: true }));
  expect(heard.mock.calls).toEqual([["two"]]); // or an editor would save once more
  const submitted = new SubmitEvent("submit", { bubbles: true, cancelable: true });
  document.querySelector("button")!.click();
  document.querySelector("form")!.dispatchEvent(submitted);
  expect(pressed).not.toHaveBeenCalled();
  expect(submitted.defaultPrevented).toBe(true);

  await answered("Otra");
  expect(inSight()).toEqual(["Otra"]);
});

test("a form is there at once, and what is typed for a search that is still to come is not lost", async () => {
  await visit("one");
  await answered("uno");
  await visit("form");
  expect(inSight()).not.toContain("uno");
  expect(document.activeElement!.matches("input")).toBe(true);

  const written = vi.fn();
  document.execCommand = (_, __, text) => written(text);
  await visit("search");
  for (const key of ["p", "Shift", "é"]) document.body.dispatchEvent(new KeyboardEvent("keydown", { key }));
  await answered("dos");
  expect(document.activeElement!.matches("[type=search]")).toBe(true);
  expect(written).toHaveBeenCalledWith("pé");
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
