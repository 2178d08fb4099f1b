import { test } from "node:test";
import { newHome } from "./desktop.mjs";
import { createBusiness, Window } from "./window.mjs";

test("take 3, pay 2 is offered and applied while selling", async () => {
  const window = await Window.open(newHome());
  await createBusiness(window, "Ferretería Los Aromos");
  await window.click("Productos y servicios");
  await window.click("Nuevo producto");
  await window.type("Nombre", "Guantes de cuero");
  await window.type("Precio de venta", "3.990");
  await window.press("Enter");
  await window.shows("Guantes de cuero agregado.");

  await window.click("Descuentos y promociones");
  await window.click("Nueva promoción");
  await window.click("Lleva X paga Y");
  await window.type("Nombre", "Guantes 3x2");
  await window.type("Agregar producto o servicio", "guantes");
  await window.press("Enter");
  await window.shows("P-00001");
  await window.click("Crear promoción");
  await window.shows("Lleva 3 y paga 2 en Guantes de cuero");
  await window.click("Editar");
  await window.click("Quitar Guantes de cuero");
  await window.press("Escape");
  await window.click("Salir sin guardar");
  await window.shows("Lleva 3 y paga 2 en Guantes de cuero");

  await window.click("Nueva venta");
  await window.type("Agregar producto o servicio", "guantes");
  await window.press("Enter");
  await window.type("Cantidad", "7");
  await window.shows("lleva 3 paga 2");
  await window.click("Aplicar promociones");
  await window.shows("Promociones aplicadas: ahorro $7.980 sin IVA.");
  await window.shows("$19.950");
  await window.picture("promociones");
  await window.close();
});
