import assert from "node:assert/strict";
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import { chooseFile, newHome, press, titles } from "./desktop.mjs";
import { createBusiness, Window } from "./window.mjs";

const IMAGE = Buffer.from(
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAQAAAC1HAwCAAAAC0lEQVR42mNkYAAAAAYAAjCB0C8AAAAASUVORK5CYII=",
  "base64",
);

test("an invoice is attached, copied and removed; a backup brings the business back beside itself", async () => {
  const home = newHome();
  const photo = join(home.HOME, "factura.png"),
    copy = join(home.HOME, "copia.png");
  writeFileSync(photo, IMAGE);
  writeFileSync(Buffer.from(join(home.HOME, "0\xf1.png"), "latin1"), IMAGE); // the first one, from an old memory stick
  const window = await Window.open(home);
  await createBusiness(window, "Almacén Doña Rosa");

  await window.click("Clientes");
  await window.click("Agregar cliente");
  await window.type("Nombre", "Ana Pérez");
  await window.click("Guardar cliente");
  await window.shows("0 de 4 recibidos");
  await window.click("Adjuntar");
  await window.click("Elegir archivo…");
  await window.until(async () => {
    press("Elegir un documento para adjuntar", "Home", "Return");
    await sleep(500); // until the dialog has listed its folder, no file is chosen
    return titles().includes("No se puede leer ese nombre");
  });
  press("No se puede leer ese nombre", "Escape");
  chooseFile("Elegir un documento para adjuntar", photo);
  await window.shows("factura.png");
  await window.click("Adjuntar");
  await window.shows("factura.png quedó guardado y cifrado.");
  await window.press("Escape");

  await window.click("Documentos");
  await window.click("factura.png");
  await window.until(() => window.run(() => document.querySelector(".document-preview img")?.naturalWidth > 0));
  await window.picture("documento");
  await window.click("Guardar una copia");
  chooseFile("Guardar una copia del documento", copy);
  await window.shows("Copia guardada.");
  assert.deepEqual(readFileSync(copy), IMAGE);
  await window.press("Escape");

  await window.click("Configuración");
  await window.click("Respaldos");
  await window.type("Contraseña del respaldo", "caballo azul");
  await window.type("Repetir contraseña", "caballo azul");
  await window.click("Crear respaldo");
  await window.shows("Respaldo verificado");
  await window.picture("respaldo");

  await window.click("Documentos");
  await window.click("factura.png");
  await window.click("Quitar");
  await window.type("Motivo", "Estaba repetida");
  await window.click("Quitar");
  await window.shows("Aún no tienes documentos");

  await window.click("Configuración");
  await window.click("Respaldos");
  await window.click("Elegir archivo .erpbackup");
  const folder = join(home.XDG_DATA_HOME, "OrvaneERP", "ORVANE ERP Respaldos"); // this home has no Documents folder
  chooseFile("Elegir un respaldo", join(folder, readdirSync(folder)[0]));
  await window.shows("almacen-dona-rosa_");
  await window.type("Contraseña del respaldo elegido", "caballo azul");
  await window.click("Restaurar");
  await window.shows("Ábrelo desde el selector de negocio.");
  await window.picture("respaldo-restaurado");
  await window.click("Empresa activa");
  await window.click("(respaldo del");
  await window.shows("(respaldo del");
  await window.click("Documentos");
  await window.shows("factura.png");
  await window.close();
});

test("a file may be chosen after a long look", async () => {
  const home = newHome();
  // The engine then takes freed memory out of reach, so that whoever still uses it breaks off.
  const window = await Window.open({ ...home, JSC_libpasForcePGMWithRate: "1" });
  const tenIdleSeconds = () => new Promise(done => setTimeout(done, 11_500));
  await createBusiness(window, "Almacén Doña Rosa");
  await window.click("Documentos");
  await window.click("Adjuntar documento");
  for (const name of ["boleta.png", "factura.png"]) {
    writeFileSync(join(home.HOME, name), IMAGE);
    await window.click("Elegir archivo…");
    await tenIdleSeconds();
    chooseFile("Elegir un documento para adjuntar", join(home.HOME, name));
    await window.shows(name);
  }
  await tenIdleSeconds();
  await window.click("Adjuntar");
  await window.shows("factura.png quedó guardado y cifrado.");
  await window.close();
});
