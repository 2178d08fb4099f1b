import assert from "node:assert/strict";
import { test } from "node:test";
import { fileURLToPath } from "node:url";
import { newHome, titles } from "./desktop.mjs";
import { createBusiness, Window } from "./window.mjs";

const logo = fileURLToPath(new URL("logo.png", import.meta.url));

test("the owner gives his business a face and his cashier a password, and she sees only what is hers", async () => {
  const window = await Window.open(newHome());
  const key = await createBusiness(window, "Almacén");
  await window.click("Mi negocio");
  await window.pick("Subir logo", logo);
  await window.shows("Logo guardado");
  await window.click("Frambuesa");
  await window.shows("Color «Frambuesa» aplicado a Almacén.");
  await window.type("Nombre del negocio", "Almacén Doña Rosa");
  await window.type("RUT", "76123456-0");
  await window.click("Guardar cambios");
  await window.shows("Datos del negocio guardados.");
  await window.until(() => titles().includes("ORVANE ERP — Almacén Doña Rosa"));
  assert.deepEqual(
    await window.run(() =>
      [...document.querySelectorAll(".side-logo, .business-logo img")].map(image => image.naturalWidth),
    ),
    [600, 600],
  );
  await window.picture("mi-negocio");

  await window.click("Usuarios y roles");
  await window.click("Nuevo usuario");
  await window.type("Nombre", "Camila Rojas");
  await window.type("Usuario para iniciar sesión", "camila");
  await window.click("Ventas en borrador y cobros");
  await window.click("Clientes, cotizaciones, ventas y cobros");
  await window.picture("nuevo-usuario");
  await window.click("Guardar");
  for (const [user, password] of [
    ["Dueño", "perro azul 1"],
    ["Camila Rojas", "gato rojo 7"],
  ]) {
    await window.click(`Contraseña de ${user}`);
    await window.type("Nueva contraseña", password);
    await window.type("Repetir contraseña", password);
    await window.press("Enter");
    await window.until(() => window.run(() => !document.querySelector("dialog[open]")));
  }
  await window.shows("Inicio de sesión activado");
  await window.picture("usuarios");

  await window.click("Usuario: Dueño");
  await window.click("Cerrar sesión");
  await window.choose("Usuario", "Camila Rojas");
  await window.type("Contraseña", "gato rojo 7");
  await window.press("Enter");
  await window.click("Usuario: Camila Rojas");
  await window.click("Cambiar mi contraseña");
  await window.shows("Mi usuario");
  assert.doesNotMatch(await window.text(), /Mi negocio|Numeración|Roles y permisos/);
  await window.picture("usuaria");

  // The only owner has forgotten his password.
  await window.click("Usuario: Camila Rojas");
  await window.click("Cerrar sesión");
  await window.choose("Usuario", "Dueño");
  await window.click("Soy el dueño o administrador");
  await window.type("Clave de recuperación", key);
  await window.type("Nueva contraseña", "gallo verde 3");
  await window.type("Repetir contraseña", "gallo verde 3");
  await window.picture("contrasena-olvidada");
  await window.press("Enter");
  await window.click("Usuario: Dueño");
  await window.close();
});
