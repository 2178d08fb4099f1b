import assert from "node:assert/strict";
import { test } from "node:test";
import { openShop } from "./shop.mjs";

test("an expense is noted, paid in part and voided, and the money screens follow", async () => {
  const fill = call => call("update_business", { patch: { tax_enabled: true, tax_rate_user_ppm: 190_000 } });
  const { window, call } = await openShop({ fill, at: "/gastos" });
  const balances = async () => (await call("money_accounts")).map(account => account.balance_minor);
  await window.click("Bencina");
  await window.type("¿En qué gastaste?", "Bencina 93");
  await window.type("Valor", "1.990");
  await window.type("Cantidad", "2,5");
  await window.shows("$4.975");
  await window.click("El valor incluye IVA");
  await window.choose("Sale de la cuenta", "Caja del local");
  await window.click("Guardar y anotar otro");
  await window.shows("GAS-000001 registrado y pagado desde Caja del local.");

  await window.type("¿En qué gastaste?", "Techo de la bodega");
  await window.choose("Categoría", "Remuneraciones");
  await window.shows("¿Es un sueldo con liquidación?");
  await window.picture("gasto-sueldo");
  await window.choose("Categoría", "+ Nueva categoría…");
  await window.type("Nueva categoría", "Obras");
  await window.press("Enter");
  await window.shows("Gasto variable");
  await window.type("Valor", "6.000.000");
  await window.click("No, queda por pagar");
  await window.picture("gasto-nuevo");
  await window.click("Registrar gasto");
  await window.shows("GAS-000002 · Obras");
  assert.doesNotMatch(await window.text(), /IVA crédito/);
  await window.click("Registrar pago");
  await window.choose("Sale de la cuenta", "Caja del local");
  await window.type("Monto", "100.000");
  await window.press("Enter");
  await window.shows("Abono registrado.");
  assert.deepEqual(await balances(), [95_025, 5_000_000]);
  await window.picture("gasto");

  await window.click("Dinero");
  await window.shows("Lo más bajo sería −$804.975");
  await window.picture("dinero-resumen");
  await window.click("Dinero que debes");
  await window.click("GAS-000002");
  await window.click("Anular");
  await window.type("Motivo", "Era un presupuesto");
  await window.click("Anular gasto");
  await window.shows("Pagos anulados: el dinero vuelve a la cuenta");
  const { cash_minor, payable_minor } = await call("money_overview");
  assert.deepEqual([cash_minor, payable_minor], [5_195_025, 0]);

  await window.click("Gastos");
  await window.click("¿Cuánto necesito vender?");
  await window.type("Gastos al mes", "1.000.000");
  await window.type("Margen sobre la venta", "35");
  await window.shows("$2.857.143");
  await window.click("Resumen");
  await window.click("¿Cuánto necesito vender?");
  await window.shows("$2.857.143");

  await window.click("Gastos fijos");
  await window.click("Nuevo gasto fijo");
  await window.type("Descripción", "Arriendo del local");
  await window.type("Monto", "450.000");
  await window.press("Enter");
  await window.shows("Egresos al mes (aprox.): $450.000");
  await window.click("Registrar gasto");
  await window.type("Valor", "460.000"); // what was asked this time
  await window.choose("¿Es un pago recurrente?", "Arriendo del local · $450.000");
  await window.click("Registrar gasto");
  await window.shows("GAS-000003 registrado y pagado desde Cuenta corriente.");
  await window.shows("$460.000");
  assert.deepEqual(await call("money_calendar", { days: 15 }), []);
  await window.close();
});
