import assert from "node:assert/strict";
import { writeFileSync } from "node:fs";
import { test } from "node:test";
import { openShop } from "./shop.mjs";

// Whatever today is, the months are November and December of last year.
const year = new Date().getFullYear() - 1;

async function fill(call, { customer, supplier, drill }) {
  await call("update_business", { patch: { tax_enabled: true, tax_rate_user_ppm: 190_000 } });
  const issue_date = `${year}-11-10`;
  const line = { product_uid: drill.uid, description: drill.name, qty_milli: 4000, taxable: true };
  const lines = [{ ...line, unit_price_minor: 250_000, discount_ppm: 0 }];
  const { uid } = await call("save_sale", {
    input: { doc_type: "VEN", customer_uid: customer.uid, issue_date, lines },
  });
  await call("effect_sale", { uid, input: { mode: "credito", method: "", due_date: `${year}-12-10` } });
  await call("mark_documented", { uid, reference: { doc_kind: "Factura", external_number: "501" } });
  await call("register_payment", { uid, amountMinor: 1_190_000, method: "Transferencia", date: `${year}-12-05` });
  const bought = [{ ...line, unit_cost_minor: 100_000 }];
  await call("register_purchase", {
    input: { supplier_uid: supplier.uid, issue_date, lines: bought, receive_stock: false },
  });
}

test("a month is drafted, taken from the registers and declared, and its remnant and PPM go on", async () => {
  const { window, home } = await openShop({ fill, at: `/contabilidad?periodo=${year}-11` });
  const toPay = amount =>
    window.until(async () => amount === (await window.run(() => document.querySelector(".tax-result")?.innerText)));
  const importRegister = async (button, lines) => {
    const file = `${home.HOME}/registro.csv`;
    const header = "Nro;Tipo Doc;Razón Social;Folio;Fecha Docto;Monto Neto;Monto IVA";
    writeFileSync(file, [header, ...lines].join("\r\n"), "latin1");
    await window.pick(button, file);
  };

  await window.shows("Falta la tasa de PPM de la empresa");
  await window.click("Ingresar la tasa de PPM");
  await window.type("Tasa de PPM de la empresa", "0,125");
  await window.type("Día de vencimiento del F29", "20");
  await window.click("Guardar");
  await window.shows("Configuración tributaria guardada.");
  await window.click("Formulario 29");
  await toPay("$115.250");
  await window.shows(`Vence el 20-12-${year}`);
  await window.picture("f29");

  await importRegister("Importar registro de ventas", [
    `1;33;Constructora Muñoz;501;10/11/${year};1000000;190000`,
    ";Total",
  ]);
  await window.shows("Registro de ventas: 1 documento(s) importado(s) · 1 fila(s) ignorada(s).");
  await importRegister("Importar registro de compras", [
    `1;33;Distribuidora Sur;88;10/11/${year};400000;76000`,
    `2;33;Máquinas Ñuble;12;28/10/${year};1000000;190000`,
  ]);
  await window.shows("1 con fecha de otro mes");
  await toPay("$1.250");
  await window.click("Ver los 3 documentos del mes");
  await window.click("Compras");
  await window.shows("Máquinas Ñuble");
  await window.choose("Crédito del folio 12", "Activo fijo");
  await window.picture("f29-registro");
  await window.click("Formulario 29");
  await window.shows("IVA de facturas de activo fijo");

  await window.click("Mes siguiente");
  await window.shows(`El F29 de noviembre ${year} sigue en borrador, con un remanente de $76.000`);
  await window.picture("f29-remanente");
  await window.click(`Ver el F29 de noviembre ${year}`);

  await window.click("Ya lo declaré en sii.cl");
  await window.type("Folio del formulario", "7001");
  await window.click("Marcar como declarado");
  await window.shows("Declaraste $1.250 · folio 7001");
  assert.doesNotMatch(await window.text(), /Reemplazar archivo/);

  await window.click("Mes siguiente");
  await window.shows(`Falta la UTM de diciembre ${year}`);
  await window.type(`UTM de diciembre ${year}`, "70.000");
  await window.type(`UTM de enero ${year + 1}`, "71.000");
  await window.click("Guardar");
  await window.shows("$76.000 ÷ $70.000 × $71.000 = $77.086 reajustado.");

  await window.click("Renta anual (F22)");
  await window.choose("Año comercial", `Año comercial ${year} (F22 de abril ${year + 1})`);
  await window.shows("F29 declarado");
  await window.type("Tasa del impuesto de primera categoría", "12,5");
  await window.type("Factor de noviembre", "1,008");
  await toPay("$123.741");
  await window.click("Guardar");
  await window.shows("Datos del F22 guardados.");
  await window.picture("f22");
  await window.close();
});
