import { test } from "node:test";
import { hand } from "./desktop.mjs";
import { openShop } from "./shop.mjs";

const now = new Date();
const lastMonth = new Date(Date.UTC(now.getFullYear(), now.getMonth() - 1, 15)).toISOString().slice(0, 10);

const spend = (call, total_minor) =>
  call("register_expense", {
    input: { category_id: 1, date: lastMonth, description: "Arriendo del local", total_minor, tax_included: false },
  });

test("the accountant adds a sub-account, posts and reverses an entry, and reopens a month that changed", async () => {
  const { window, call } = await openShop({ at: "/contabilidad?tab=contabilidad", fill: call => spend(call, 450_000) });
  await window.shows("El balance cuadra");
  await window.picture("contabilidad");

  await window.click("Plan de cuentas");
  await window.click("Agregar subcuenta a Bancos");
  await window.shows("«Bancos» pasará a agrupar sus subcuentas");
  await window.type("Nombre contable", "Banco del Sur");
  await window.press("Enter");
  await window.shows("Subcuenta creada.");
  await window.choose("Local y oficina", "5.2.07 Gastos de operación");
  await window.picture("plan-de-cuentas");
  await window.click("Guardar asignación");
  await window.shows("Asignación de cuentas guardada.");

  await window.click("Asientos");
  await window.click("Nuevo asiento manual");
  await window.type("Glosa", "Crédito para la camioneta");
  hand("type", "--delay", 60, "\t1.1.02.01\r3000000"); // Enter right after the account's code goes on to the amount
  await window.choose("Cuenta de línea 2", "2.1.06 Préstamos bancarios");
  await window.type("Debe de línea 2", "1.000");
  await window.shows("Diferencia $3.001.000");
  await window.type("Haber de línea 2", "3.000.000"); // takes the place of the debit
  await window.click("Agregar línea"); // and one that stays empty
  await window.shows("Cuadra");
  await window.picture("asiento-manual");
  await window.click("Registrar asiento");
  await window.shows("Asiento AS-000001 registrado.");
  await window.click("Reversar");
  await window.type("Motivo", "El banco no lo aprobó");
  await window.click("Reversar");
  await window.shows("Reversa de AS-000001: El banco no lo aprobó");
  await window.picture("asientos");
  await window.click("Mes anterior");
  await window.shows("5.2.07 Gastos de operación · Arriendo");

  await window.click("Cierre de meses");
  await window.click("Cerrar mes");
  await window.shows("1 asiento por $450.000");
  await window.click("Cerrar mes");
  await window.shows("Mes cerrado: sus asientos quedaron guardados.");
  await spend(call, 25_000);
  await window.click("Asientos");
  await window.shows("1 asiento · $450.000");
  await window.click("Cierre de meses");
  await window.shows("Cambió después del cierre ($25.000)");
  await window.picture("cierre-de-meses");
  await window.click("Reabrir");
  await window.type("Motivo", "Llegó un gasto atrasado");
  await window.click("Reabrir");
  await window.shows("Mes reabierto: sus asientos se vuelven a calcular.");
  await window.shows("$475.000");
  await window.close();
});
