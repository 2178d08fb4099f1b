import assert from "node:assert/strict";
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { fileURLToPath } from "node:url";
import { zipSync } from "../../web/node_modules/fflate/esm/index.mjs";
import { openShop } from "./shop.mjs";

const workbook = fileURLToPath(new URL("../../web/src/areas/bank/cartola.xlsx", import.meta.url));

test("a statement is uploaded and matched, and one of its lines becomes an expense", async () => {
  const { window, home, call, bank } = await openShop({ at: "/dinero?tab=conciliacion" });
  const { today } = await call("money_overview");
  const rent = { category_id: 1, date: today, description: "Local", total_minor: 450_000, tax_included: false };
  await call("register_expense", { input: { ...rent, paid_method: "Transferencia" } });
  async function upload(name, content) {
    writeFileSync(join(home.HOME, name), content);
    await window.pick("Subir cartola", join(home.HOME, name));
  }

  const huge = zipSync({ "xl/worksheets/sheet1.xml": new Uint8Array(30_000_000) }, { level: 1 });
  for (const [name, content, text] of [
    ["cortada.xlsx", readFileSync(workbook).subarray(0, 3000), "El archivo Excel está dañado o no es .xlsx."],
    ["vacia.csv", "", "No encontramos los encabezados de la cartola"],
    ["antigua.xls", Uint8Array.of(0xd0, 0xcf, 0x11, 0xe0), "Este Excel tiene el formato antiguo"],
    ["enorme.xlsx", huge, "El archivo es demasiado grande"],
  ]) {
    await upload(name, content);
    await window.shows(text);
  }
  await upload("marzo.xlsx", readFileSync(workbook));
  await window.shows("Transferencia de Muñoz & Cía.");
  await window.shows("2 filas con contenido quedaron fuera");
  await window.picture("cartola");
  await window.click("Cancelar");

  const rows = [`${today};PAGO ARRIENDO;450.000;;4.550.000`, `${today};COMISION PLAN;18.500;;4.531.500`];
  await upload("hoy.csv", ["Fecha;Descripción;Cargos;Abonos;Saldo", ...rows].join("\n"));
  await window.click("Subir 2 movimientos");
  await window.shows("2 movimientos nuevos, 1 conciliado solo.");
  await window.shows("diferencia $18.500");
  await window.picture("conciliacion");
  await window.click("Gasto: Comisiones bancarias");
  await window.shows("Cuadra al");
  await window.click("Conciliados");
  await window.shows("GAS-000002 · COMISION PLAN");
  await window.click("Deshacer");
  await window.click("Por revisar");
  await window.shows("Sugerencia: EGR-000002");

  await window.click("Eliminar");
  await window.click("Eliminar cartola");
  await window.shows("Aún no subes cartolas de esta cuenta");
  assert.equal((await call("bank_reconciliation", { accountUid: bank.uid })).account.balance_minor, 4_531_500);

  const month = new Date(Date.parse(`${today.slice(0, 8)}01`) - 86_400_000).toISOString().slice(0, 7);
  await call("close_period", { period: month });
  await upload("antes.csv", `Fecha;Descripción;Cargos;Abonos;Saldo\n${month}-20;COMISION PLAN;1.000;;5.000.000`);
  await window.click("Subir 1 movimiento");
  await window.click("Gasto: Comisiones bancarias");
  await window.shows("están cerrados y conservan sus cifras hasta que los reabras");
  await window.close();
});
