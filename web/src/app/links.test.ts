import { expect, test } from "vitest";
import { areas } from "../areas";
import { findPage } from "../core/area";
import { PATTERNS, RECORDS, SECTIONS } from "../core/paths";
import { parseRoute } from "../core/router";
import { frameArea } from "./frame-area";

const all = [...areas, frameArea];
const leadsNowhere = (link: string) => !findPage(all, parseRoute(link).segments);

test("every path that the compiler accepts has its page", () => {
  expect([...PATTERNS, ...Object.values(RECORDS).map(({ at }) => `${at}7`)].filter(leadsNowhere)).toEqual([]);
  expect(
    all
      .flatMap(area => area.settings ?? [])
      .map(({ id }) => id)
      .sort(),
  ).toEqual([...SECTIONS].sort());
});

// Read from its source, so that also the links are followed which only a rare state of a business brings out.
test("every link that the back end writes leads to a page", () => {
  const sources = import.meta.glob<string>("../../../src/areas/**/*.{cpp,hpp}", {
    eager: true,
    query: "?raw",
    import: "default",
  });
  const links = Object.values(sources)
    .flatMap(source => [...source.matchAll(/(?<!starts_with\()["'](\/[a-z][^"'\s]*)["']/g)])
    .map(([, link]) => link!.replaceAll("{}", "7").replace(/\/$/, "/7"));
  expect(links).toContain("/compras/doc/7");
  expect(links.filter(leadsNowhere)).toEqual([]);
});
