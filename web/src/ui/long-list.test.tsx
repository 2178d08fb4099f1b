// @vitest-environment jsdom

import { act } from "react";
import { beforeEach, expect, test, vi } from "vitest";
import type { Stretch } from "../base/api";
import { type Part, useLongList } from "./long-list";
import { SearchList } from "./pages";
import { draw, field, press, settle, type } from "./testing";

let sales: string[];
/** While a test holds them, answers are on their way. */
let held: Promise<unknown> | undefined;
const read = vi.fn(async (text: string, { from, count }: Stretch): Promise<Part<string>> => {
  const found = sales.filter(sale => sale.includes(text));
  const answer = { rows: found.slice(from, from + count), count: found.length };
  await held;
  return answer;
});
const open = vi.fn();
let reload: () => void;

function Sales({ order }: { order?: string }) {
  const search = useLongList(read, [order]);
  reload = search.reload;
  return (
    <SearchList
      search={search}
      label="Ventas"
      columns={[{ key: "number", header: "Número", render: sale => sale }]}
      rowKey={sale => sale}
      onOpen={open}
    />
  );
}

const table = () => field("Ventas");
const shown = () => [...table().querySelectorAll("[role=row]:not(.table-head)")].map(row => row.textContent);
const asked = () => read.mock.calls.map(([text, { from, count }]) => `${text}${from}+${count}`);
const scrollTo = (row: number) =>
  act(async () => {
    table().scrollTop = row * 40;
    table().dispatchEvent(new Event("scroll"));
  });
function hold() {
  let release!: () => void;
  held = new Promise<void>(done => (release = done));
  return () => act(async () => release());
}

beforeEach(() => {
  sales = Array.from({ length: 1000 }, (_, index) => `VEN-${index}`);
  held = undefined;
  vi.clearAllMocks();
});

test("a long list fetches what is looked at, and the keyboard reaches its end", async () => {
  await draw(<Sales />);
  expect(shown()[0]).toBe("VEN-0");
  expect(asked()).toEqual(["0+100"]);
  expect(table().getAttribute("aria-rowcount")).toBe("1001");

  table().focus();
  const arrive = hold();
  await press("End");
  expect(shown().at(-1)).toBe("");
  await press("Enter");
  expect(open).not.toHaveBeenCalled();
  await arrive();
  expect(shown().at(-1)).toBe("VEN-999");
  await press("Enter");
  expect(open).toHaveBeenCalledWith("VEN-999");

  await scrollTo(470); // near the next stretch
  expect(shown()).toContain("VEN-470");
  expect(asked()).toEqual(["0+100", "900+100", "400+100", "500+100"]);
});

test("the rows of a new place are drawn together with it", async () => {
  await draw(<Sales />);
  await act(async () => {
    table().scrollTop = 60 * 40;
    table().dispatchEvent(new Event("scroll"));
    expect(shown()).toContain("VEN-60");
  });
});

test("while one stretch is on its way, only the last place of a long scroll is asked for", async () => {
  await draw(<Sales />);
  const arrive = hold();
  for (const row of [220, 420, 620, 820]) await scrollTo(row);
  expect(asked()).toEqual(["0+100", "200+100"]);
  await arrive();
  expect(shown()).toContain("VEN-820");
  expect(asked().slice(2)).toEqual(["800+100", "700+100"]);
});

test("another question begins at the top, and late answers to the old one are not shown", async () => {
  await draw(<Sales />);
  const arrive = hold();
  await scrollTo(500);
  held = undefined;
  await type(field("Buscar"), "7");
  await settle();
  expect(table().scrollTop).toBe(0);
  const found = shown();
  expect(found).toEqual(["VEN-7", "VEN-17", "VEN-27"]);
  await arrive();
  expect(shown()).toEqual(found);

  await draw(<Sales order="nombre" />); // at once, since nobody is typing
  expect(asked().at(-1)).toBe("70+100");
});

test("read again, a list stays where it is; so it does when another window has changed it", async () => {
  await draw(<Sales />);
  await scrollTo(550);
  read.mockClear();
  sales[550] = "VEN-550 anulada";
  await act(async () => reload());
  expect(shown()).toContain("VEN-550 anulada");
  expect(asked()[0]).toBe("500+100");

  sales.unshift("VEN-nueva");
  await scrollTo(750);
  expect(shown()).toContain("VEN-749");
  expect(table().getAttribute("aria-rowcount")).toBe("1002");
  expect(new Set(shown()).size).toBe(shown().length);
});

test("a stretch that cannot be read tells why", async () => {
  await draw(<Sales />);
  read.mockRejectedValueOnce(new Error("El disco no responde"));
  await scrollTo(500);
  expect(document.body.textContent).toContain("El disco no responde");
});
