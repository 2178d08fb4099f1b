// What a hand types is what the program takes: real keys on the fields of the real window.
import assert from "node:assert/strict";
import { test } from "node:test";
import { hand } from "./desktop.mjs";
import { openShop } from "./shop.mjs";

test("a filter takes a date once it is finished", async t => {
  const { window } = await openShop({
    at: "/analisis?r=ventas_periodo&periodo=custom&desde=2026-04-01&hasta=2026-06-30",
  });
  t.after(() => window.close()); // or it would take the next test's keys
  const query = () => window.run(() => location.hash.replace(/.*&desde/, "desde"));
  const reads = text => window.until(async () => (await window.run(() => document.activeElement.value)) === text);
  const focus = selector => window.run(selector => document.querySelector(selector).focus(), selector);
  await window.shows("Ventas por período");
  await focus(".date-field input");
  hand("type", "01-07-20");
  await reads("01-07-20");
  assert.equal(await query(), "desde=2026-04-01&hasta=2026-06-30");
  hand("type", "26\t");
  await window.shows("Escribe una fecha hasta el 30-06-2026.");
  hand("type", "31-12-2026\r");
  await window.until(async () => (await query()) === "desde=2026-07-01&hasta=2026-12-31");

  await window.run(() => (location.hash = "/contabilidad"));
  await window.shows("F29");
  await focus(".month-bar input");
  hand("type", "01-2030\r\t");
  await window.shows("Escribe un mes hasta");
  await focus(".month-bar input");
  hand("type", "01-20");
  await reads("01-20");
  assert.equal(await window.run(() => location.hash), "#/contabilidad");
  hand("type", "25\r02-2025\r");
  await window.shows("F29 de febrero 2025");
});
