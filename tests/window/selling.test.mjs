import assert from "node:assert/strict";
import { test } from "node:test";
import { newHome } from "./desktop.mjs";
import { Window, createBusiness } from "./window.mjs";

test("a working day: quoted, sold on credit, collected in two parts, documented, closed, and voided", async () => {
  const window = await Window.open(newHome());
  await createBusiness(window, "Muebles El Roble");
  await window.click("Mi negocio");
  await window.click("Recordarme documentar mis ventas");
  await window.click("Calcular IVA en mis documentos");
  await window.type("Tasa de IVA que aplicas", "19");
  await window.click("Guardar cambios");
  await window.shows("Datos del negocio guardados.");
  await window.click("Productos y servicios");
  await window.click("Nuevo producto");
  await window.type("Nombre", "Silla de roble");
  await window.type("Precio neto", "10.000");
  await window.type("Costo", "6.000");
  await window.type("Stock inicial", "10");
  await window.click("Guardar");
  await window.shows("10 un");
  await window.click("Clientes");
  await window.click("Agregar cliente");
  await window.type("Nombre", "Ana Rojas");
  await window.click("Habilitar crédito para este cliente");
  await window.type("Monto de crédito", "30.000");
  await window.click("Guardar cliente");
  await window.shows("Crédito 30 días");
  await window.press("Escape");

  // The quote, from the keyboard: names are picked by Enter, also before the list is there.
  await window.click("Vender");
  await window.click("Nueva cotización");
  await window.type("Cliente", "rojas");
  await window.press("Enter");
  await window.shows("Cambiar cliente");
  await window.type("Agregar producto o servicio", "silla");
  await window.press("Enter");
  await window.type("Cantidad de Silla de roble", "3");
  await window.type("Desc. % de Silla de roble", "12,5");
  await window.type("Agregar producto o servicio", "Armado");
  await window.press("Enter");
  await window.type("Precio unitario de Armado", "5.000");
  await window.shows("$37.188"); // 30.000 − 3.750 + 5.000 = 31.250, and 5.938 of IVA
  await window.picture("cotizacion-nueva");
  await window.press("Control", "Enter");
  await window.shows("COT-000001 guardada.");
  await window.picture("cotizacion");
  await window.click("Convertir en venta");
  await window.shows("COT-000001 se convirtió en VEN-000001");

  await window.click("Venta efectuada");
  await window.click("A crédito");
  await window.shows("con esta venta su deuda llega a $37.188 y su cupo es $30.000");
  await window.picture("venta-efectuar");
  await window.click("Confirmar venta");
  await window.shows("VEN-000001 efectuada.");
  for (const amount of ["$31.250", "$5.938", "$18.000", "$13.250", "42,4 %", "73,6 %"]) await window.shows(amount);

  await window.click("Registrar pago");
  await window.type("Monto recibido", "20.000");
  await window.press("Enter");
  await window.shows("Abono de $20.000 registrado.");
  await window.shows("$17.188");
  await window.click("Registrar pago");
  await window.press("Enter");
  await window.shows("Pago registrado: la venta quedó pagada.");
  await window.click("Marcar como documentada");
  await window.type("Número o folio externo", "563");
  await window.press("Enter");
  await window.shows("Cerrada automáticamente: pagada y sin documentación pendiente");
  await window.shows("Factura Nº 563");
  await window.picture("venta-cerrada");

  const stock = async () => {
    await window.click("Productos y servicios");
    await window.shows("Silla de roble");
    return /\d+ un/.exec(await window.text())[0];
  };
  assert.equal(await stock(), "7 un");
  await window.click("Vender");
  await window.click("VEN-000001");
  await window.click("Anular");
  await window.type("Motivo", "El cliente desistió");
  await window.click("Anular venta");
  await window.shows("Anulada: El cliente desistió (stock devuelto)");
  assert.equal(await stock(), "10 un");
  await window.close();
});

test("three products are sold without the mouse", async t => {
  const window = await Window.open(newHome());
  await createBusiness(window, "Almacén");
  for (const [name, price] of [["Arroz", "1.500"], ["Azúcar", "1.200"], ["Aceite", "2.900"]]) {
    await window.click("Productos y servicios");
    await window.click("Nuevo producto");
    await window.type("Nombre", name);
    await window.type("Precio de venta", price);
    await window.click("Guardar");
    await window.shows(`${name}`);
    await window.until(() => window.run(() => !document.querySelector("dialog[open]")));
  }
  const keys = async text => { for (const key of text) await window.press(key); };
  const begin = Date.now();
  await window.press("Alt", "n");
  await window.until(() => window.run(() => document.activeElement?.role === "combobox"));
  for (const [name, quantity] of [["arr", "2"], ["azu", "1"], ["ace", "3"]]) {
    await keys(name);
    await window.press("Enter");
    await window.until(() => window.run(() => document.activeElement?.ariaLabel?.startsWith("Cantidad")));
    await keys(quantity);
    await window.press("Enter");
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
