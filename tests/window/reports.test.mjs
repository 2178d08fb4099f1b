import assert from "node:assert/strict";
import { readFileSync } from "node:fs";
import { test } from "node:test";
import { chooseFile } from "./desktop.mjs";
import { openShop } from "./shop.mjs";

const today = new Date().toLocaleDateString("sv");

async function sell(call, { customer, drill }) {
  const line = {
    product_uid: drill.uid,
    description: drill.name,
    qty_milli: 2000,
    unit_price_minor: 25_000,
    discount_ppm: 0,
    taxable: false,
  };
  const { uid } = await call("save_sale", {
    input: { doc_type: "VEN", customer_uid: customer.uid, issue_date: today, lines: [line] },
  });
  await call("effect_sale", { uid, input: { mode: "contado", method: "Efectivo" } });
}

test("from the home page's figures and alerts to their causes, and a report into a file", async () => {
  const { window, home } = await openShop({ fill: sell });
  await window.shows("1 producto se vende con margen bajo (1 con pérdida)");
  await window.shows("De cada $100 vendidos te quedan −$20 antes de gastos");
  await window.picture("inicio");
  await window.click("Ver el análisis");
  await window.click("Taladro 18V");
  await window.shows("Vendió 2 un por $50.000 en 1 venta; deja −$10.000 de margen (−20,0 %)");
  await window.press("Escape");

  await window.click("Alertas (2)");
  await window.click("Ver en el Inicio");
  await window.click("Reglas");
  await window.click("Productos con margen bajo o pérdida");
  await window.click("Guardar reglas");
  await window.shows("Reglas de alertas guardadas.");
  await window.click("Inicio");
  await window.shows("1 aviso, de lo más urgente a lo informativo");

  await window.click("Análisis y reportes");
  await window.click("Ventas por cliente");
  await window.shows("1 cliente");
  await window.click("CSV");
  chooseFile("Guardar el reporte", `${home.HOME}/clientes`);
  await window.shows("Reporte exportado a CSV.");
  assert.match(
    readFileSync(`${home.HOME}/clientes.csv`, "utf8"),
    /\r\nConstructora Muñoz;12345678-5;1;50000;-10000;-20;-16,67;100\r\n/,
  );
  await window.close();
});
