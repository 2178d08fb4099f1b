import { test } from "node:test";
import { newHome } from "./desktop.mjs";
import { createBusiness, Window } from "./window.mjs";

test("a customer gets credit, is found by a part of his RUT, and is changed", async () => {
  const window = await Window.open(newHome());
  await createBusiness(window, "Almacén Doña Rosa");
  await window.click("Clientes");
  await window.click("Agregar cliente");
  await window.click("Empresa");
  await window.type("Razón social", "Comercial Los Robles");
  await window.type("RUT", "76.123.456-1");
  await window.click("Habilitar crédito para este cliente");
  await window.type("Monto de crédito", "500.000");
  await window.press("Enter");
  await window.shows("RUT: el dígito verificador no corresponde (debería ser 0)");
  await window.picture("cliente-rut");
  await window.type("RUT", "76.123.456-0");
  await window.click("Guardar cliente");
  await window.shows("Crédito 30 días");
  await window.click("Certificado de vigencia");
  await window.choose("Estado", "Recibido");
  await window.click("Guardar");
  await window.shows("1 de 7 recibidos");
  await window.picture("cliente");
  await window.press("Escape");

  await window.press("Control", "k");
  await window.type("Buscar", "76.123.4");
  await window.press("Enter"); // before the answer
  await window.shows("Verifica antes de confiarte: Certificado de vigencia.");
  await window.click("Editar");
  await window.click("Cliente preferencial");
  await window.click("Guardar cambios");
  await window.shows("Preferencial");
  await window.shows("$500.000");
  await window.close();
});
