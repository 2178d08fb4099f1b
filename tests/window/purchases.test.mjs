import assert from "node:assert/strict";
import { test } from "node:test";
import { openShop } from "./shop.mjs";

test("goods are ordered, arrive in part, are invoiced and paid in two parts; a wrong document is voided", async () => {
  const flour = { name: "Harina 25 kg", kind: "producto", price_minor: 0 };
  const { window, call } = await openShop({
    profile: "emprendedor",
    fill: call => call("add_product", { input: flour }),
  });

  await window.click("Más módulos");
  await window.click("Comprar"); // now it stands in the menu
  await window.click("Comprar");
  await window.click("Crear la primera");
  await window.type("Proveedor", "Molino Sur");
  await window.click("Crear proveedor “Molino Sur”");
  await window.type("Plazo de pago habitual", "30");
  await window.click("Guardar proveedor");
  await window.shows("a 30 días");
  await window.type("Agregar producto o servicio", "harina");
  await window.click("Harina 25 kg");
  await window.type("Cantidad de Harina 25 kg", "10");
  await window.type("Costo unitario de Harina 25 kg", "12.000");
  await window.shows("$120.000");
  await window.picture("compras-orden-nueva");
  await window.click("Guardar y emitir");
  await window.shows("OC-000001 emitida.");

  await window.click("Recibir mercadería");
  await window.type("Cantidad recibida de Harina 25 kg", "seis");
  await window.click("Confirmar recepción");
  await window.shows("Escribe solo números (ej. 12 o 2,5).");
  await window.type("Cantidad recibida de Harina 25 kg", "6");
  await window.picture("compras-recibir");
  await window.click("Confirmar recepción");
  await window.shows("Recibida en parte");
  await window.shows("Pendiente por recibir: 4 unidades.");

  await window.click("Registrar factura");
  await window.shows("Se copiaron las cantidades recibidas.");
  await window.type("Número", "8841");
  await window.picture("compras-factura-nueva");
  await window.click("Registrar documento");
  await window.shows("Factura Nº 8841");
  await window.click("Registrar pago");
  await window.type("Monto", "50.000");
  await window.click("Registrar pago");
  await window.shows("Abonado · por pagar");
  await window.click("Registrar pago");
  await window.click("Registrar pago");
  await window.shows("Documento pagado completo.");
  await window.picture("compras-pagada");

  await window.press("Control", "k");
  await window.type("Buscar", "molino");
  await window.click("Molino Sur");
  await window.shows("Última compra");
  await window.click("Registrar documento");
  await window.type("Agregar producto o servicio", "harina");
  await window.click("Harina 25 kg");
  await window.shows("Último precio: $12.000 · Molino Sur");
  await window.click("Ya lo pagué");
  await window.choose("Sale de la cuenta", "Caja del local");
  await window.click("Registrar documento");
  await window.shows("La mercadería ya está en bodega.");
  assert.equal((await call("money_accounts"))[0].balance_minor, 188_000);
  await window.click("Anular");
  await window.type("Motivo", "monto mal digitado");
  await window.click("Anular documento");
  await window.shows("Mercadería retirada del stock");
  await window.shows("Pagos anulados: si pagaste, pide la devolución al proveedor");
  await window.click("Productos y servicios");
  await window.shows("6 un");
  await window.close();
});
