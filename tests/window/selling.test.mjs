import assert from "node:assert/strict";
import { test } from "node:test";
import { newHome } from "./desktop.mjs";
import { createBusiness, Window } from "./window.mjs";

test("three products are sold without the mouse, and a slip of it loses nothing", async t => {
  const window = await Window.open(newHome());
  await createBusiness(window, "Almacén");
  for (const [name, price] of [
    ["Arroz", "1.500"],
    ["Azúcar", "1.200"],
    ["Aceite", "2.900"],
  ]) {
    await window.click("Productos y servicios");
    await window.click("Nuevo producto");
    await window.type("Nombre", name);
    await window.type("Precio de venta", price);
    await window.click("Guardar");
    await window.shows(`${name}`);
    await window.until(() => window.run(() => !document.querySelector("dialog[open]")));
  }
  const keys = async text => {
    for (const key of text) await window.press(key);
  };
  const begin = Date.now();
  await window.press("Alt", "n");
  await window.until(() => window.run(() => document.activeElement?.role === "combobox"));
  for (const [name, quantity] of [
    ["arr", "2"],
    ["azu", "1"],
    ["ace", "3"],
  ]) {
    await keys(name);
    await window.press("Enter");
    await window.until(() => window.run(() => document.activeElement?.ariaLabel?.startsWith("Cantidad")));
    await keys(quantity);
    await window.press("Enter");
  }
  for (const slip of [() => window.press("Alt", "n"), () => window.click("Clientes")]) {
    await slip();
    await window.shows("¿Salir sin guardar?");
    await window.picture("salir-sin-guardar");
    await window.press("Escape");
  }
  await window.press("Control", "Enter");
  await window.until(() => window.run(() => document.activeElement?.textContent === "Venta efectuada"));
  await window.press("Enter");
  await window.shows("¿Cómo te paga?");
  await window.press("Enter");
  await window.shows("VEN-000001 efectuada.");
  const seconds = (Date.now() - begin) / 1000;
  t.diagnostic(`the sale took ${seconds.toFixed(1)} s with every key pressed one by one (goal 30 s)`);
  assert.ok(seconds < 30);
  await window.shows("$12.900");
  await window.close();
});
