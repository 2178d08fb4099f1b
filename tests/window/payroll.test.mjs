import assert from "node:assert/strict";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { chooseFile } from "./desktop.mjs";
import { printToFile } from "./printing.mjs";
import { openShop } from "./shop.mjs";

const { params } = JSON.parse(readFileSync(new URL("../cases/payslip.json", import.meta.url))).plain;

/** January is saved but for its AFP, and lends the rest to February. */
async function fill(call) {
  await call("update_business", { patch: { rut: "76.086.428-5", address: "Los Aromos 1450, Ñuñoa" } });
  const severance = { cap_uf_e4: 900_000, cap_years: 11, vacation_days_per_year: 15 };
  const indicators = { params, previred_due_day: 13, severance };
  await call("save_payroll_indicators", { period: "2025-01", indicators, source: "Previred de enero" });
}

test("a worker is paid, reported and settled with", async () => {
  const { window, home } = await openShop({ fill, at: "/remuneraciones?periodo=2025-02" });
  await window.click("Personas");
  await window.click("Agregar trabajador");
  await window.type("Nombre completo", "Ana Muñoz");
  await window.type("RUT", "12.345.678-5");
  await window.type("Fecha de ingreso", "21-10-2019");
  await window.type("Sueldo base mensual", "900000");
  await window.choose("AFP", "Modelo");
  await window.click("Guardar");
  await window.shows("Ana Muñoz quedó registrado.");

  await window.click("Liquidaciones del mes");
  await window.shows("Falta información");
  await window.click("Ir a los indicadores");
  await window.type("UF del último día del mes", "39.000,00");
  await window.shows("= $3.424.200 este mes");
  assert.equal(await window.run(() => document.querySelector("textarea").value), ""); // not January's source
  await window.click("AFP");
  await window.type("Nombre de la AFP", "Modelo");
  await window.type("Tasa de Modelo", "10,58");
  await window.click("Guardar indicadores de febrero 2025");
  await window.shows("Indicadores de febrero 2025 guardados.");

  await window.click("Liquidaciones del mes");
  await window.click("Ana Muñoz");
  await window.type("Horas extra", "10");
  await window.shows("$900.000 / 30 × 28 / (42 h × 4) × (1 + 50 %) × 10 h");
  await window.click("Colación");
  await window.type("Monto de Colación", "40000");
  await window.shows("$998.013");
  await window.picture("liquidacion");
  await window.click("Emitir");
  await window.shows("código 48 del F29 de febrero 2025");
  await window.type("Fecha de pago", "27-02-2025");
  await window.click("Emitir");
  await window.shows("fecha de pago 27-02-2025");
  assert.match(
    await printToFile(window, home, "Liquidación 2025-02 Ana Muñoz"),
    /LIQUIDACIÓN DE SUELDO.*Ana Muñoz.*LÍQUIDO A PAGAR\$998\.013/,
  );

  await window.run(() => document.querySelector(".back-link").click()); // the sidebar has the same word
  await window.click("Previred y libro");
  await window.shows("vence el 13-03-2025");
  await window.click("Generar archivo");
  chooseFile("Guardar el Libro de Remuneraciones", join(home.HOME, "libro.csv"));
  await window.shows("1 fila(s)");
  assert.match(
    readFileSync(join(home.HOME, "libro.csv"), "latin1"),
    /\r\n12345678-5;21\/10\/2019;.*;998013;0;0;0\r\n$/,
  );

  await window.click("Personas");
  await window.click("Finiquito");
  await window.shows("Faltan los indicadores del mes anterior");
  await window.type("Último día trabajado", "28-02-2025");
  await window.shows("5 año(s), 4 mes(es) y 8 día(s)");
  await window.type("Última remuneración mensual", "1000000");
  await window.shows("$6.279.900");
  await window.picture("finiquito");
  assert.match(
    await printToFile(window, home, "Finiquito Ana Muñoz"),
    /FINIQUITO.*Ana Muñoz.*TOTAL A PAGAR\$6\.279\.900/,
  );
  await window.close();
});
