import { test } from "node:test";
import { openShop } from "./shop.mjs";

test("an import goes from the calculator to its closing, paid and received in parts", async () => {
  const { window } = await openShop({ at: "/comex?tab=calculadora" });
  await window.type("Tipo de cambio (CLP por USD)", "951.34");
  await window.type("Arancel (% sobre CIF)", "6");
  await window.type("IVA de importación (%)", "19");
  await window.shows("$5.774.332"); // 4.090.762 + 808.639 + 24.497, 6 % of that, and 555.000 in Chile
  await window.picture("comex-calculadora");
  await window.click("Crear importación");
  await window.shows("IMP-000001 creada como cotización");
  await window.shows("$5.774.332");

  await window.click("Editar");
  await window.type("Proveedor en el extranjero", "sur");
  await window.click("Distribuidora Sur");
  await window.type("Llegada estimada (ETA)", "1-3-2040");
  await window.picture("comex-editor");
  await window.click("Guardar cambios");
  await window.click("Confirmar pedido");
  await window.click("Confirmar");
  await window.shows("Igual a lo estimado");
  await window.click("Cambiar");
  await window.type("Nueva fecha estimada de llegada", "13-3-2040");
  await window.type("Motivo del cambio", "transbordo");
  await window.click("Guardar");
  await window.shows("cambió 1× (+12 d)");

  await window.click("Quitar agente de aduana");
  await window.click("Quitar");
  await window.click("Agregar costo");
  await window.shows("Ya hay un estimado de flete internacional");
  await window.type("Monto", "330.000"); // while the form still says dollars, which it goes on to say
  await window.choose("Tipo de costo", "Agente de aduana");
  await window.shows("es más del doble del valor de la mercadería");
  await window.choose("Moneda", "CLP");
  await window.picture("comex-costo");
  await window.click("Agregar costo");
  await window.shows("+$150.000 (más caro)");
  await window.click("Pagar");
  await window.type("Monto", "30.000");
  await window.click("Registrar pago");
  await window.shows("Por pagar $300.000");

  await window.click("Recibir mercadería");
  await window.type("Cantidad recibida de Taladro 18V", "120");
  await window.click("Registrar recepción");
  await window.shows("recibido 120");
  await window.picture("comex-carpeta");
  await window.click("Recibir mercadería");
  await window.click("Registrar recepción");
  await window.shows("Antes de cerrar");
  for (const cost of ["flete internacional", "seguro", "gastos portuarios", "transporte local", "gastos bancarios"]) {
    await window.click(`Editar ${cost}`);
    await window.click("Real (tengo la factura)");
    await window.click("Guardar");
  }
  await window.click("Cerrar importación");
  await window.shows("IVA de importación: sin él");
  await window.picture("comex-cierre");
  await window.click("Cerrar definitivamente");
  await window.shows("Cerrada: costo final $5.924.332 · estimado $5.774.332 · diferencia +$150.000");
  await window.click("Pagar");
  await window.click("Registrar pago");
  await window.shows("Pago final de agente de aduana");

  await window.click("Taladro 18V");
  await window.click("REC-000002");
  await window.shows("Importación IMP-000001");
  await window.close();
});

test("a quotation is written by hand, skips to a later stage and is voided with what was paid", async () => {
  const { window } = await openShop({ at: "/comex" });
  await window.click("Crear una importación");
  await window.choose("Transporte", "Aéreo");
  await window.shows("Este Incoterm es para transporte marítimo.");
  await window.type("Agregar producto o servicio", "mart");
  await window.click("Martillo");
  await window.type("Cantidad de Martillo", "0");
  await window.type("Precio unit. de Martillo", "2,5");
  await window.type("Tipo de cambio", "900");
  await window.click("Crear importación");
  await window.shows("Revisa la cantidad de “Martillo”.");
  await window.type("Cantidad de Martillo", "40");
  await window.shows("$90.000");
  await window.click("Crear importación");

  await window.click("Embarcada");
  await window.shows("Confirmar el pedido");
  await window.click("Confirmar");
  await window.click("Agregar costo");
  await window.choose("Tipo de costo", "IVA de importación"); // a credit, which the next kind must not remain
  await window.choose("Tipo de costo", "Gastos portuarios");
  await window.type("Monto", "10.000");
  await window.click("Ya lo pagué");
  await window.click("Agregar costo");
  await window.shows("+$10.000 (más caro)");
  await window.click("Anular");
  await window.shows("y sus pagos también");
  await window.type("Motivo", "se perdió la carga");
  await window.click("Anular importación");
  await window.shows("los pagos de sus costos se anularon");
  await window.close();
});
