import assert from "node:assert/strict";
import { test } from "node:test";
import { newHome } from "./desktop.mjs";
import { Window } from "./window.mjs";

test("a business is created, and is there again when the program opens the next time", async () => {
  const home = newHome();
  let window = await Window.open(home);
  await window.type("Nombre del negocio", "Panadería Ñuñoa");
  await window.picture("crear-negocio");
  await window.click("Crear negocio");
  await window.shows("Guarda tu clave de recuperación");
  await window.picture("clave-de-recuperacion");
  assert.match(await window.text(), /([A-Z2-7]{4}\s*-?\s*){13}/);
  await window.click("Ya guardé mi clave de recuperación en un lugar seguro.");
  await window.click("Continuar");
  await window.shows("Panadería Ñuñoa");
  await window.picture("inicio");
  await window.close();

  window = await Window.open(home);
  await window.shows("Panadería Ñuñoa");
  await window.close();
});
