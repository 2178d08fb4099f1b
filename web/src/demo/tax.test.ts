import { expect, test } from "vitest";
import { type Call, expectAlike } from "./both";

const period = "2026-01";
const refused = (answer: Promise<unknown>) => expect(answer).rejects.toThrow();
const line = { description: "Servicio", qty_milli: 3000, taxable: true };

async function sell(call: Call, issue_date: string, doc_kind?: string) {
  const customer = await call("add_customer", { input: { name: `Cliente del ${issue_date}` } });
  const lines = [{ ...line, unit_price_minor: 333_333, discount_ppm: 0 }];
  const { uid } = await call("save_sale", {
    input: { doc_type: "VEN", customer_uid: customer.uid, issue_date, lines },
  });
  await call("effect_sale", { uid, input: { mode: "credito", method: "", due_date: "2026-03-01" } });
  if (doc_kind) await call("mark_documented", { uid, reference: { doc_kind, external_number: "501" } });
  await call("register_payment", { uid, amountMinor: 700_001, method: "Efectivo", date: "2026-02-05" });
  return uid;
}

async function buy(call: Call) {
  const { uid: supplier_uid } = await call("add_supplier", { input: { name: "Distribuidora", rut: "76123456-0" } });
  const lines = [{ ...line, unit_cost_minor: 100_000 }];
  for (const doc_kind of ["Factura", "Boleta"]) {
    const document = { supplier_uid, issue_date: "2026-01-09", doc_kind, doc_number: "88" };
    await call("register_purchase", { input: { ...document, lines, receive_stock: false, paid_method: "Efectivo" } });
  }
  const exempt = { supplier_uid, issue_date: "2026-01-09", doc_kind: "Factura exenta", lines, receive_stock: false };
  await call("register_purchase", { input: exempt });
  const spent = { date: "2026-01-05", description: "Gasto", total_minor: 119_000, paid_method: "Efectivo" };
  for (const category_id of [1, 7, 8, 13, 15])
    await call("register_expense", { input: { ...spent, category_id, tax_included: category_id === 15 } });

  const product = { name: "Focos", sku: "FOCO", kind: "producto", price_minor: 9000 };
  const { uid: product_uid } = await call("add_product", { input: product });
  const items = [{ product_uid, description: "Focos", qty_milli: 10_000, unit_price_minor: 5000 }];
  const folder = { currency_code: "USD", rate_e6: 950_000_000, allocation_basis: "valor", vat_recoverable: true };
  const { uid } = await call("save_import", { input: { ...folder, supplier_uid, items } });
  await call("set_import_stage", { uid, stage: "ordenada" });
  const cost = { currency_code: "CLP", amount_minor: 90_000, cost_date: "2026-01-20", is_estimate: false };
  const vat = { ...cost, kind: "iva_importacion", recoverable_tax: true, document_ref: "DIN 1" };
  for (const input of [
    { ...vat, recoverable_tax: false },
    { ...vat, currency_code: "USD", amount_minor: 1234 },
    { ...vat, is_estimate: true },
    { ...vat, kind: "agente_aduana", amount_minor: 38_000, document_ref: "Factura 9" },
    { ...vat, document_ref: null, payment: "pagado", paid_method: "Efectivo" },
    {
      ...cost,
      kind: "flete",
      currency_code: "USD",
      recoverable_tax: false,
      payment: "pagado",
      paid_method: "Efectivo",
    },
  ])
    await call("add_import_cost", { uid, input });
  const [item] = (await call("import", { uid })).items;
  await call("receive_import", { uid, lines: [{ item_id: item!.id, qty_milli: 1000 }], date: "2026-01-25" });
}

test("a month is drafted from own records and from a register, declared, and carried on as in the program", () =>
  expectAlike(async call => {
    await sell(call, "2025-12-30", "Factura");
    const declared = await sell(call, "2026-01-10", "Boleta");
    await sell(call, "2026-01-11");
    await sell(call, "2026-01-11", "Factura exenta");
    await sell(call, "2026-01-11", "Guía de despacho");
    await call("void_sale", { uid: await sell(call, "2026-01-12", "Factura"), reason: "Error" });
    await buy(call);
    await call("f29", { period });
    await call("f29", { period: "2026-03" });
    await call("save_tax_profile", { profile: { regime: "14d3", ppm_rate_ppm: 1250, due_day: 20 } });
    const note = { direction: "venta", sii_type: 61, net_minor: -1000, tax_minor: -190 };
    await refused(call("add_tax_document", { period, input: note }));
    const ofVoided = { direction: "venta", sii_type: 33, folio: "501", net_minor: 999_999, tax_minor: 190_000 };
    const { docs: sold, checks } = await call("add_tax_document", { period, input: ofVoided });
    expect(checks.some(check => check.text.includes("se anularon"))).toBe(false);
    await call("delete_tax_document", { id: sold[0]!.id! });

    /** What January has may stand in the next month's register too. */
    const next = { period: "2026-02", direction: "compra" };
    async function takeAgain(line: string, told: boolean) {
      const text = `Tipo Doc;RUT Proveedor;Folio;Fecha Docto;Monto Neto;Monto IVA\n${line}`;
      const { rows, view } = await call("import_rcv", { ...next, text: `${text}\n33;2-7;13;28/01/2026;100;19` });
      expect([rows, view.checks.some(check => check.text.includes("cuentan dos veces"))]).toEqual([2, told]);
      return view.docs.find(doc => line.includes(`;${doc.folio};`))!.id!;
    }
    await takeAgain("33;76.123.456-0;88;09/01/2026;300000;57000", false);
    await call("clear_rcv", next);
    const typed = { direction: "compra", sii_type: 33, net_minor: 1000, tax_minor: 190 };
    const { docs } = await call("add_tax_document", { period, input: typed });

    const register = [
      "Nro;Tipo Doc;Tipo Compra;RUT Proveedor;Razón Social;Folio;Fecha Docto;Monto Neto;Monto IVA Recuperable",
      "1;33;Del Giro;1-9;;88;10/01/2026;400000;76000",
      "2;33;Activo Fijo;2-7;Máquinas Ñuble;12;28/12/2025;9000000;1710000",
      ";Total",
    ].join("\r\n");
    await call("import_rcv", { period, direction: "venta", text: register });
    await refused(call("import_rcv", { period, direction: "venta", text: `${register}\r\n3;33;Del Giro;1-9` }));
    await call("clear_rcv", { period, direction: "venta" });
    const { view } = await call("import_rcv", { period, direction: "compra", fileName: "c.csv", text: register });
    await refused(call("import_rcv", { period, direction: "compra", text: "otra cosa" }));
    const id = view.docs.find(doc => doc.folio === "88")!.id!;
    await refused(call("delete_tax_document", { id }));
    await call("set_tax_document_kind", { id, kind: "uso_comun" });
    await call("delete_tax_document", { id: docs[0]!.id! });
    const { result } = await call("save_f29_inputs", { period, inputs: { common_use_ppm: 5e5, manual: { 151: 9 } } });
    await call("mark_f29_declared", { period, declared77: result.codes[77]!, declared91: 1259, folio: "7001" });
    await refused(call("clear_rcv", { period, direction: "compra" }));
    const days = [`${period}-05`, "2026-03-05"];
    expect(await call("settled_months", { booked: days, taxed: days })).toEqual({ closed: [], declared: [period] });
    await refused(call("mark_f29_declared", { period: "2026-03", declared77: 0, declared91: 0 }));
    await call("void_sale", { uid: declared, reason: "Devuelta" });
    await call("save_tax_profile", { profile: { regime: "14d3", ppm_rate_ppm: 2500, utm_decimals: 2, due_day: 12 } });
    await call("f29", { period });
    await call("f29", { period: "2026-02" });
    expect((await call("f29", { period: "2026-03" })).remnant_waits_in).toBe("2026-02");
    await call("save_f29_inputs", { period: "2026-02", inputs: { utm_prev: 70_000, utm_cur: 71_000 } });
    expect((await call("f29", { period: "2026-03" })).remnant_waits_in).toBe("2026-02");
    const again = await takeAgain("33;2-7;12;28/12/2025;9000000;1710000", true);
    await call("set_tax_document_kind", { id: again, kind: "sin_derecho" });
    await call("mark_f29_declared", { period: "2026-02", declared77: 0, declared91: 0 });
    await call("f29", { period });

    const inputs = { params: { idpc_rate_ppm: 125_000 }, ppm_factors: { "01": 1_008_000 } };
    const year = await call("save_f22_inputs", {
      year: 2026,
      inputs: { ...inputs, extra: [{ code: 1424, amount: 5 }] },
    });
    for (const told of ["pagados en impuestos", "mercadería importada", "reajuste del remanente"])
      expect(
        year.checks.some(({ text }) => text.includes(told)),
        told,
      ).toBe(true);
    await refused(call("save_f22_inputs", { year: 2026, inputs: { overrides: { 20: 1 } } }));
    await call("f22", { year: 2025 });
    const { inputs: kept } = await call("reopen_f29", { period, reason: "Rectificación" });
    await call("save_f29_inputs", { period, inputs: { ...kept, kept_profile: null } });
  }));
