import { test } from "node:test";
import { newHome } from "./desktop.mjs";
import { createBusiness, Window } from "./window.mjs";

test("money goes from the cash box to the bank, and a parcel to a customer", async () => {
  const window = await Window.open(newHome());
  await createBusiness(window, "Ferretería Los Aromos");
  await window.click("Dinero");
  await window.click("Cuentas");
  await window.click("Nueva cuenta");
  await window.choose("Tipo", "Caja");
  await window.type("Nombre", "Caja del local");
  await window.type("Saldo inicial", "85.000");
  await window.press("Enter");
  await window.shows("Total en cuentas activas: $85.000");
  await window.click("Nueva cuenta");
  await window.type("Nombre", "Cuenta corriente");
  await window.type("Referencia", "CC 123456789");
  await window.press("Enter");
  await window.shows("Por seguridad anota solo los últimos 4 dígitos de la cuenta, no el número completo");
  await window.type("Referencia", "CC 6789");
  await window.press("Enter");
  await window.shows("Cuenta “Cuenta corriente” creada.");

  await window.click("Traspasar");
  await window.type("Monto", "35.000");
  await window.press("Enter");
  await window.shows("Traspaso de $35.000 registrado.");
  await window.click("Caja del local");
  await window.shows("A Cuenta corriente");
  await window.shows("−$35.000");
  await window.picture("dinero");
  await window.press("Escape");

  await window.click("Envíos");
  await window.click("Nuevo envío");
  await window.type("Agencia", "Despacho");
  await window.picture("envio");
  await window.type("Nombre", "Ana");
  await window.click("En camino");
  await window.click("Crear envío");
  await window.shows("ENV-000001 creado.");
  await window.click("ENV-000001");
  await window.shows("Envío ENV-000001");
  await window.click("Entregado");
  await window.click("Guardar cambios");
  await window.shows("ENV-000001 actualizado.");
  await window.close();
});
