import { expect, test } from "vitest";
import { addMonths, formatMonth, formatPesos } from "../base";
import { type Call, expectAlike, TODAY } from "./both";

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
  if (doc_kind) await call("mark_documented", { uid, reference: { doc_kind, external_number: issue_date } });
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
  await refused(call("register_purchase", { input: exempt }));
  const spent = { date: "2026-01-05", description: "Gasto", total_minor: 119_000, paid_method: "Efectivo" };
  for (const category_id of [1, 7, 8, 13, 15])
    await call("register_expense", { input: { ...spent, category_id, tax_included: category_id === 15 } });
  await call("register_expense", {
    input: { ...spent, category_id: 13, description: "Multa del F29", tax_included: false },
  });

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
  expectAlike(async (call, unseen) => {
    await unseen("update_business", { patch: { tax_enabled: false } });
    await sell(call, "2026-02-03", "Boleta");
    await unseen("update_business", { patch: { tax_enabled: true } });
    const { checks: untaxed } = await call("f29", { period: "2026-02" });
    expect(untaxed.some(({ text }) => text.includes("se guardaron sin IVA"))).toBe(true);
    await sell(call, "2025-12-30", "Factura");
    const declared = await sell(call, "2026-01-10", "Boleta");
    const uid = await sell(call, "2026-01-11");
    await refused(call("mark_documented", { uid, reference: { doc_kind: "Factura exenta" } }));
    await sell(call, "2026-01-11", "Guía de despacho");
    await call("void_sale", { uid: await sell(call, "2026-01-12", "Factura"), reason: "Error" });
    await buy(call);
    await call("f29", { period });
    const returned = { direction: "venta", sii_type: 61, net_minor: 999_999, tax_minor: 190_000 };
    const { docs: typedIn, checks } = await call("add_tax_document", { period, input: returned });
    expect(checks.some(({ text }) => text.includes("se anularon"))).toBe(false);
    await call("delete_tax_document", { id: typedIn.find(doc => doc.id)!.id! });
    await call("f29", { period: "2026-03" });
    await call("save_tax_profile", { profile: { regime: "14d3", ppm_rate_ppm: 1250, due_day: 20 } });
    const note = { direction: "venta", sii_type: 61, net_minor: -1000, tax_minor: -190 };
    await refused(call("add_tax_document", { period, input: note }));

    /** What a month has is taken from the next one's register too. */
    const takeAgain = async (line: string, counted = period, later = "2026-02") => {
      const next = { period: later, direction: "compra" };
      const text = `Tipo Doc;RUT Proveedor;Folio;Fecha Docto;Monto Neto;Monto IVA\n${line}`;
      await refused(call("import_rcv", { ...next, text }));
      const { elsewhere } = await call("import_rcv", { ...next, text: `${text}\n33;2-7;13;28/01/2026;100;19` });
      expect(elsewhere).toEqual([{ period: counted, documents: 1 }]);
      await call("clear_rcv", next);
    };
    await takeAgain("33;76.123.456-0;88;09/01/2026;300000;57000");
    const typed = { direction: "compra", sii_type: 33, net_minor: 1000, tax_minor: 190 };
    const { docs } = await call("add_tax_document", { period, input: typed });

    const power = docs.find(doc => doc.uid && doc.tax_minor > 0 && doc.sii_type === 33)!;
    const shared = await call("set_own_purchase_kind", { uid: power.uid!, kind: "uso_comun" });
    expect(shared.docs.find(doc => doc.uid === power.uid)!.kind).toBe("uso_comun");
    expect(
      shared.result.notes.some(({ text }) => text.includes(`${formatPesos(power.tax_minor)} de IVA de uso común`)),
    ).toBe(true);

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
    const settled = { closed: [], declared: [period], late: [], imported: [period] };
    expect(await call("settled_months", { booked: days, taxed: days })).toEqual(settled);
    const late = { closed: [], declared: [], late: [period], imported: [period] };
    expect(await call("settled_months", { booked: days, taxed: days, notedAt: "2999-01-01" })).toEqual(late);
    await refused(call("mark_f29_declared", { period: "2026-03", declared77: 0, declared91: 0 }));
    await call("void_sale", { uid: declared, reason: "Devuelta" });
    const { checks: since } = await call("f29", { period: "2026-03" });
    expect(since.some(({ text }) => text.includes("que ya declaraste en el F29 de enero"))).toBe(true);
    await call("save_tax_profile", { profile: { regime: "14d3", ppm_rate_ppm: 2500, utm_decimals: 2, due_day: 12 } });
    await call("f29", { period });
    await call("f29", { period: "2026-02" });
    await call("save_f29_inputs", { period: "2026-02", inputs: { utm_prev: 70_000, utm_cur: 71_000 } });
    await takeAgain("33;2-7;12;28/12/2025;9000000;1710000");
    await call("mark_f29_declared", { period: "2026-02", declared77: 0, declared91: 0 });

    const inputs = { params: { idpc_rate_ppm: 125_000 }, ppm_factors: { "01": 1_008_000 } };
    const year = await call("save_f22_inputs", {
      year: 2026,
      inputs: { ...inputs, extra: [{ code: 1424, amount: 5 }] },
    });
    for (const told of [
      "pagados en impuestos",
      "de multas e intereses",
      "mercadería importada",
      "reajuste del remanente",
    ])
      expect(
        year.checks.some(({ text }) => text.includes(told)),
        told,
      ).toBe(true);
    await refused(call("save_f22_inputs", { year: 2026, inputs: { overrides: { 20: 1 } } }));
    await call("f22", { year: 2025 });
    const { inputs: kept } = await call("reopen_f29", { period, reason: "Rectificación" });
    await call("save_f29_inputs", { period, inputs: { ...kept, kept_profile: null } });
    await call("mark_f29_declared", { period, declared77: result.codes[77]!, declared91: 1259 });
    expect((await call("f29", { period: "2026-03" })).utm_own).toBe(71_000);

    const supplier_uid = (await call("search_suppliers", { query: "" }))[0]!.uid;
    const invoice = { supplier_uid, issue_date: "2026-02-20", doc_kind: "Factura", doc_number: "4588" };
    const lines = [{ ...line, unit_cost_minor: 700 }];
    const paper = { direction: "compra", sii_type: 33, folio: "4588", net_minor: 2100, tax_minor: 399 };
    await call("add_tax_document", { period: "2026-03", input: paper });
    const bought = await call("register_purchase", { input: { ...invoice, lines, receive_stock: false } });
    await call("void_purchase", { uid: bought.uid, reason: "Otro folio" });
    const { checks: left } = await call("f29", { period: "2026-03" });
    expect(left.some(({ text }) => text.startsWith(`Anulaste ${bought.number}, pero su documento 4588`))).toBe(true);

    /** Declared in February, voided since, and noted anew for as much as is given: one, with its number, in March. */
    const correct = async (doc_number: string | null, prices: number[], issue_date = "2026-02-20") => {
      const document = { ...invoice, doc_number, receive_stock: false };
      const { uid } = await call("register_purchase", { input: { ...document, lines } });
      await call("void_purchase", { uid, reason: "Mal anotada" });
      for (const unit_cost_minor of prices)
        await call("register_purchase", { input: { ...document, issue_date, lines: [{ ...line, unit_cost_minor }] } });
    };
    await correct("91", [500]);
    await correct("92", [700]);
    await correct("93", []);
    await correct("94", [700], "2026-03-02");
    const renumbered = { ...invoice, issue_date: "2026-02-21", receive_stock: false, lines };
    const { uid: mistaken } = await call("register_purchase", { input: { ...renumbered, doc_number: "95" } });
    await call("void_purchase", { uid: mistaken, reason: "Otro folio" });
    await call("register_purchase", { input: { ...renumbered, doc_number: "96", replaces_uid: mistaken } });
    const spent = { date: "2026-02-06", description: "Luz", total_minor: 1190, paid_method: "Efectivo" };
    const expense = await call("register_expense", { input: { ...spent, category_id: 1, tax_included: true } });
    await call("void_expense", { uid: expense.uid, reason: "Repetido" });
    for (const day of ["2026-02-21", "2026-02-22"]) {
      await call("void_sale", { uid: await sell(call, day, "Factura"), reason: "Otro cliente" });
      if (day === "2026-02-21") await sell(call, day, "Factura");
    }
    const { checks: corrected } = await call("f29", { period: "2026-03" });
    for (const told of ["y su IVA bajó", "de IVA que ya usaste en el F29 de febrero", "cuenta solo allá"])
      expect(
        corrected.filter(({ text }) => text.includes(told)),
        told,
      ).toHaveLength(1);
    await call("f29", { period: "2026-02" });
    const told = (await call("alerts", {})).find(({ kind }) => kind === "f29_rectificar");
    expect(told?.title).toBe("Revisa el F29 de febrero 2026");

    /** The same for an import's VAT. */
    const { uid: folder } = (await call("list_imports", { view: "todas", query: "" }))[0]!;
    const vat = { kind: "iva_importacion", currency_code: "CLP", recoverable_tax: true, is_estimate: false };
    const addVat = (amount_minor: number, document_ref: string, cost_date = "2026-02-10") =>
      call("add_import_cost", { uid: folder, input: { ...vat, amount_minor, document_ref, cost_date } });
    const voidVat = async (costs: { id: number }[]) =>
      call("remove_import_cost", { uid: folder, costId: costs.at(-1)!.id, reason: "Mal anotado" });
    await voidVat((await addVat(19_000, "DIN 7")).costs);
    const { checks: gone } = await call("f29", { period: "2026-03" });
    expect(gone.some(({ text }) => text.includes("costos de IMP-"))).toBe(true);
    await addVat(9000, "DIN 8");
    await addVat(900, "DIN 7", "2026-03-02");
    await call("f29", { period: "2026-02" });
    const { checks: anew } = await call("f29", { period: "2026-03" });
    expect(anew.filter(({ text }) => /Corregiste .*IMP-|de IMP-\d+: cuenta solo allá/.test(text))).toHaveLength(2);
    await refused(addVat(900, "DIN 7"));

    /** They stay in their month when that is declared anew. */
    const own = async (period: string) =>
      (await call("f29", { period })).docs.filter(doc => doc.origin === "orvane").map(doc => doc.reference);
    const before = [await own("2026-02"), await own("2026-03")];
    const { result: rectified } = await call("reopen_f29", { period: "2026-02", reason: "Rectificación" });
    await call("alerts", {});
    expect([await own("2026-02"), await own("2026-03")]).toEqual(before);
    await call("mark_f29_declared", { period: "2026-02", declared77: rectified.codes[77]!, declared91: 1 });
    expect([await own("2026-02"), await own("2026-03")]).toEqual(before);
    expect(before[0]!.filter(number => number?.startsWith("IMP-"))).toHaveLength(2);
    await takeAgain("33;76.123.456-0;93;20/02/2026;2100;399", "2026-02", "2026-03");

    const { uid: from_uid } = (await call("money_accounts", {}))[0]!;
    const paid = { from_uid, to_uid: "Sueldos e impuestos", date: "2026-02-20", amount_minor: 1259 };
    await call("transfer_money", { input: paid });
    expect((await call("f29", { period })).declared!.payment).toEqual({ date: "2026-02-20", amount_minor: 1259 });
    const taxes = (await call("money_accounts", {})).find(account => account.name === "Sueldos e impuestos")!;
    const fine = { date: "2026-02-20", total_minor: 59, paid_method: "Efectivo", paid_account_uid: taxes.uid };
    for (const description of ["Multa del F29 enero 2026", "Multa del F29 diciembre 2025"])
      await call("register_expense", { input: { ...fine, description, category_id: 13, tax_included: false } });
    expect((await call("f29", { period })).declared!.noted_fines_minor).toBe(59);
  }));

test("a remnant lowers what is expected before its UTM is known", () =>
  expectAlike(async call => {
    const period = TODAY.slice(0, 7);
    const sales = { direction: "venta", sii_type: 39, net_minor: 100_000, tax_minor: 19_000 };
    await call("add_tax_document", { period, input: sales });
    await call("mark_f29_declared", { period: addMonths(period, -1), declared77: 18_000, declared91: 0 });
    expect((await call("pending_duties", {}))[0]!.amount_minor).toBe(1000);
    const { owed_minor, duties_minor } = await call("money_overview", {});
    expect([owed_minor, duties_minor]).toEqual([1000, 1000]);
  }));

/** Its payments, each with a note unless it has none, and its declarations, in the order in which they are noted. */
type Step = { declare: number } | { pay: number; on?: string; note?: string } | { back: number };

const [LATE, SOON] = ["2026-01", "2026-02"];
const first = { declare: 100_000 };
const corrected = { declare: 134_200 };
const fined = { pay: 111_240 };

test.each<[string, number, Step[], string?]>([
  ["paid with its fine, then corrected", 34_200, [first, fined, corrected]],
  ["so from the bank's statement", 34_200, [first, { ...fined, note: "" }, corrected]],
  ["paid before it was marked", 34_200, [fined, first, corrected]],
  ["a payment of an earlier day, noted since", 34_200, [first, corrected, { ...fined, on: "2026-03-10" }]],
  ["one of today that is no more than the first with its fine", 34_200, [first, corrected, fined]],
  ["the difference paid", 0, [first, fined, corrected, { pay: 34_200 }]],
  ["the difference paid with interest before it was marked", 0, [first, fined, { pay: 35_000 }, corrected]],
  ["so without notes", 0, [first, { ...fined, note: "" }, { pay: 35_000, note: "" }, corrected]],
  ["a fine noted by itself", 34_200, [first, { pay: 100_000 }, { pay: 11_240 }, corrected]],
  ["all in one", 0, [first, corrected, { pay: 134_200 }]],
  ["all in one with its fine, without a note", 0, [first, corrected, { pay: 149_000, note: "" }]],
  ["all in one before the correction was marked", 0, [first, { pay: 149_000 }, corrected]],
  ["in parts", 34_200, [first, { pay: 50_000 }, { pay: 61_240 }, corrected]],
  ["in parts since", 0, [first, corrected, { pay: 70_000 }, { pay: 64_200 }]],
  ["nothing paid", 134_200, [first, corrected]],
  ["corrected twice", 49_000, [first, fined, corrected, { declare: 149_000 }]],
  ["corrected twice, the first time paid", 14_800, [first, fined, corrected, { pay: 36_000 }, { declare: 149_000 }]],
  ["corrected to less", 0, [first, fined, { declare: 80_000 }]],
  ["corrected to less before it was paid", 0, [first, { declare: 80_000 }, { pay: 88_000 }]],
  ["typed wrong at first", 0, [{ declare: 10_000 }, fined, first]],
  ["typed wrong in between", 0, [first, fined, { declare: 1000 }, first]],
  ["a payment undone", 134_200, [first, fined, corrected, { back: 111_240 }]],
  ["a small correction after a fine", 5000, [first, fined, { declare: 105_000 }]],
  ["paid in time for what is marked since", 0, [first, { pay: 105_000 }, { declare: 105_000 }], SOON],
])("of a corrected F29, %s: %i is left", (_, left, steps, period = LATE) =>
  expectAlike(async call => {
    const opening = { opening_minor: 9_000_000, opening_date: "2026-01-01" };
    const [bank] = await call("create_money_account", { input: { kind: "banco", name: "Banco", ...opening } });
    const duty = `F29 ${formatMonth(period)}`;
    const transfer = (from_uid: string, to_uid: string, amount_minor: number, date = TODAY, notes = duty) =>
      call("transfer_money", { input: { from_uid, to_uid, date, amount_minor, notes } });
    for (const step of steps)
      if ("declare" in step) {
        if ((await call("f29", { period })).declared) await call("reopen_f29", { period, reason: "Rectificado" });
        await call("mark_f29_declared", { period, declared77: 0, declared91: step.declare });
      } else if ("pay" in step) await transfer(bank!.uid, "Sueldos e impuestos", step.pay, step.on, step.note);
      else await transfer("Sueldos e impuestos", bank!.uid, step.back);
    expect((await call("f29", { period })).declared!.unpaid_minor).toBe(left);
    const due = await call("pending_duties", {});
    expect(due.find(one => one.label === duty)?.amount_minor ?? 0).toBe(left);
    const ahead = await call("money_calendar", { days: 60 });
    expect(ahead.filter(one => one.label === duty).map(one => one.amount_minor)).toEqual(left ? [left] : []);
  }),
);

test("VAT that gives no credit is a cost wherever it is shown, as in the program", () =>
  expectAlike(async call => {
    const { uid: supplier_uid } = await call("add_supplier", { input: { name: "Inmobiliaria" } });
    const document = { supplier_uid, issue_date: "2026-03-05", doc_kind: "Factura", doc_number: "7" };
    const lines = [{ ...line, qty_milli: 1000, unit_cost_minor: 100 }];
    const rent = await call("register_purchase", {
      input: { ...document, lines, receive_stock: false, paid_method: "Efectivo" },
    });
    await call("set_own_purchase_kind", { uid: rent.uid, kind: "uso_comun" });
    for (const [total_minor, kind] of [
      [119, "uso_comun"],
      [357, "uso_comun"],
      [1190, "sin_derecho"],
      [11_900, "activo_fijo"],
    ] as const) {
      const spent = { category_id: 3, date: "2026-03-05", description: "Gasto", total_minor, tax_included: true };
      const { uid } = await call("register_expense", { input: { ...spent, paid_method: "Efectivo" } });
      await call("set_own_purchase_kind", { uid, kind });
    }
    const lookEverywhere = async () => {
      for (const id of ["iva", "utilidad", "gastos_categoria", "compras_proveedor", "balance_comprobacion"])
        await call("report", { params: { id } });
      await call("journal", { from: "2026-03-01", to: "2026-03-31" });
      await call("expense_insights", { months: 3 });
      await call("f22", { year: 2026 });
      return (await call("dashboard", {})).tax_estimate_minor;
    };
    expect(await lookEverywhere()).toBe(-1995);
    const { result } = await call("save_f29_inputs", { period: "2026-03", inputs: { common_use_ppm: 500_000 } });
    expect(await lookEverywhere()).toBe(-result.codes[537]!);
  }));
