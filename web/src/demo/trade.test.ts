import { expect, test } from "vitest";
import { type Call, expectAlike, TODAY } from "./both";

async function shop(call: Call) {
  const opening = { opening_minor: 500_000, opening_date: "2026-01-01" };
  await call("create_money_account", { input: { kind: "caja", name: "Caja", ...opening } });
  await call("create_money_account", { input: { kind: "banco", name: "Banco", ...opening } });
  const product = (sku: string, stock_policy: string) =>
    call("add_product", {
      input: {
        sku,
        name: sku,
        kind: "producto",
        price_minor: 9_990,
        cost_minor: 4_333,
        initial_stock_milli: 7_000,
        stock_policy,
      },
    });
  const [drill, ladder] = [await product("Taladro", "bloquear"), await product("Escalera", "reservar")];
  async function books() {
    for (const { uid } of await call("money_accounts", {})) await call("account_ledger", { uid });
    await call("inventory_overview", {});
    await call("warehouses", {});
    await call("product_inventory", { uid: drill.uid });
  }
  return { drill, ladder, books };
}

test("a quote becomes a sale on credit, which is collected, dispatched and voided as in the program", () =>
  expectAlike(async call => {
    const { drill, ladder, books } = await shop(call);
    const customer = await call("add_customer", {
      input: { name: "Ana Muñoz", rut: "12.345.678-5", credit_enabled: true, credit_limit_minor: 20_000 },
    });
    const lines = [drill, ladder].map(({ uid, name }) => ({
      product_uid: uid,
      description: name,
      qty_milli: 2_500,
      unit_price_minor: 9_990,
      discount_ppm: 75_000,
      taxable: true,
    }));
    const quote = await call("save_quote", { input: { customer_uid: customer.uid, issue_date: TODAY, lines } });
    const { uid } = await call("convert_quote", { uid: quote.uid });
    const { total_minor, dispatch } = await call("effect_sale", {
      uid,
      input: { mode: "credito", method: "", due_date: "2026-04-13" },
    });
    const pay = (amountMinor: number, method: string) =>
      call("register_payment", { uid, amountMinor, method, date: TODAY });
    await pay(10_000, "Efectivo");
    await call("customer_credit", { uid: customer.uid });
    await expect(pay(total_minor, "Efectivo")).rejects.toThrow();
    await call("dispatch_items", { id: dispatch[0]!.id, qtyMilli: 1_000 });
    await pay(total_minor - 10_000, "Transferencia");
    await call("mark_documented", { uid, reference: { doc_kind: "Factura", external_number: "77" } });
    await call("void_sale_payment", { uid, number: "PAG-000001", reason: "Rebotó" });
    await call("customer", { uid: customer.uid });
    await pay(10_000, "Cheque");
    await books();

    const tooMuch = await call("save_sale", {
      input: { doc_type: "FV", issue_date: TODAY, lines: [lines[0]!, lines[0]!] },
    });
    await expect(
      call("effect_sale", { uid: tooMuch.uid, input: { mode: "contado", method: "Efectivo" } }),
    ).rejects.toThrow();
    await call("void_sale", { uid, reason: "Se arrepintió" });
    await call("list_sales", { filter: { view: "anuladas", query: "munoz" } });
    await books();
  }));

test("goods are ordered, received, paid, moved and counted as in the program", () =>
  expectAlike(async call => {
    const { drill, books } = await shop(call);
    const { uid: supplier_uid } = await call("add_supplier", { input: { name: "Sur", payment_terms_days: 30 } });
    const lines = [
      { product_uid: drill.uid, description: "Taladro", qty_milli: 10_000, unit_cost_minor: 4_777, taxable: true },
    ];
    const order = await call("save_purchase_order", {
      input: { supplier_uid, issue_date: "2026-03-10", expected_date: "2026-03-20", lines },
    });
    await call("issue_purchase_order", { uid: order.uid });
    await call("receive_purchase_order", { uid: order.uid, lines: [{ line_no: 1, qty_milli: 4_000 }], date: TODAY });
    const document = { supplier_uid, issue_date: TODAY, doc_kind: "Factura", lines };
    const { uid } = await call("register_purchase", {
      input: { ...document, doc_number: "1", order_uid: order.uid, receive_stock: false },
    });
    for (const amountMinor of [20_000, 10_000])
      await call("pay_purchase", { uid, amountMinor, method: "Transferencia", date: TODAY });
    await call("void_purchase_payment", { uid, number: "EGR-000002", reason: "Repetido" });
    const twice = { ...document, order_uid: order.uid, receive_stock: false };
    await call("register_purchase", { input: twice }).catch(() => {});
    await call("purchase_order", { uid: order.uid });
    const missed = {
      description: "Broca",
      qty_milli: 5_000,
      unit_cost_minor: 900,
      taxable: true,
      creates_product: true,
    };
    const wrong = await call("register_purchase", {
      input: {
        ...document,
        lines: [...lines, missed, missed],
        doc_number: "2",
        receive_stock: true,
        paid_method: "Efectivo",
      },
    });
    await books();

    await call("void_purchase", { uid: wrong.uid, reason: "Repetida" });
    const [from, to] = await call("create_warehouse", { name: "Sala" });
    const some = [{ product_uid: drill.uid, qty_milli: 3_000 }];
    await call("transfer_stock", { input: { from_uid: from!.uid, to_uid: to!.uid, date: TODAY, lines: some } });
    await call("add_stock", {
      input: { warehouse_uid: to!.uid, date: TODAY, lines: [{ ...some[0]!, unit_cost_minor: 6_001 }] },
    });
    const count = { warehouse_uid: from!.uid, date: TODAY, kind: "conteo", reason: "Conteo", lines: some };
    await call("adjust_stock", { input: count });
    await expect(call("adjust_stock", { input: count })).rejects.toThrow();
    await call("warehouse_stock", { warehouseUid: from!.uid, date: "2026-03-12" });
    const older = { ...count, date: "2026-03-12" };
    await expect(call("adjust_stock", { input: older })).rejects.toThrow("se contó de nuevo");
    await call("adjust_stock", { input: { ...older, warehouse_uid: to!.uid } });
    for (const { uid } of await call("stock_documents", {})) await call("stock_document_goods", { uid });
    await call("supplier", { uid: supplier_uid });
    await call("price_history", { productUid: drill.uid });
    await books();
  }));

test("names stand in the same order as in the program", () =>
  expectAlike(async (call, unseen) => {
    for (const name of ["Zinc", "oliva", "Ñandú", "Nuez", "azúcar", "Ácido"]) {
      await call("add_product", { input: { sku: name, name, kind: "producto", price_minor: 1 } });
      await unseen("add_supplier", { input: { name } });
    }
    await call("search_products", { query: "" });
    await call("search_suppliers", { query: "" });
  }));

test("voided purchases, and goods reserved in a warehouse that is no longer the main one, as in the program", () =>
  expectAlike(async call => {
    const { drill, ladder, books } = await shop(call);
    const line = { description: "Taladro", qty_milli: 7_000, taxable: true };
    const { uid: supplier_uid } = await call("add_supplier", { input: { name: "Sur" } });
    const given = [{ ...line, product_uid: drill.uid, unit_cost_minor: 0 }];
    const gift = await call("register_purchase", {
      input: { supplier_uid, issue_date: TODAY, receive_stock: true, lines: given },
    });
    await call("void_purchase", { uid: gift.uid, reason: "No era un regalo" });
    await books();

    const chair = await call("add_product", {
      input: { sku: "Silla", name: "Silla", kind: "producto", price_minor: 9_990, initial_stock_milli: 10_000 },
    });
    const more = [{ ...line, description: "Silla", product_uid: chair.uid, qty_milli: 2_000, unit_cost_minor: 5_000 }];
    const wrong = await call("register_purchase", {
      input: { supplier_uid, issue_date: TODAY, receive_stock: true, lines: more },
    });
    await call("void_purchase", { uid: wrong.uid, reason: "Repetida" });
    expect((await call("product_inventory", { uid: chair.uid })).product.cost_e4).toBe(0);

    // Written twice, the goods came once: a count of a day between is compared with what was there.
    const plant = await call("add_product", { input: { sku: "P", name: "Planta", kind: "producto", price_minor: 1 } });
    const plants = [{ ...line, product_uid: plant.uid, qty_milli: 20_000, unit_cost_minor: 1_000 }];
    const bought = { supplier_uid, issue_date: "2026-03-02", receive_stock: true, lines: plants, confirmed: true };
    const dear = await call("register_purchase", { input: bought });
    await call("void_purchase", { uid: dear.uid, reason: "Precio malo" });
    await call("register_purchase", { input: bought });
    const warehouse_uid = (await call("warehouses", {}))[0]!.uid;
    const between = { warehouseUid: warehouse_uid, date: "2026-03-08", query: "Planta" };
    expect(await call("warehouse_stock", between)).toMatchObject([{ on_hand_milli: 20_000, undone_later_milli: 0 }]);
    const slip = [{ product_uid: plant.uid, qty_milli: 17_000 }];
    await call("adjust_stock", {
      input: { warehouse_uid, date: between.date, kind: "conteo", reason: "Conteo", lines: slip },
    });
    expect((await call("product_inventory", { uid: plant.uid })).product.on_hand_milli).toBe(17_000);

    const { uid: customer_uid } = await call("add_customer", { input: { name: "Ana" } });
    const sold = [{ ...line, product_uid: ladder.uid, unit_price_minor: 9_990, discount_ppm: 0 }];
    const { uid } = await call("save_sale", {
      input: { doc_type: "VEN", customer_uid, issue_date: TODAY, lines: sold },
    });
    const effect = (due_date: string) => call("effect_sale", { uid, input: { mode: "credito", method: "", due_date } });
    await expect(effect("2026-03-13")).rejects.toThrow();
    await effect(TODAY);
    const [from, to] = await call("create_warehouse", { name: "Sala" });
    const all = [drill, ladder].map(product => ({ product_uid: product.uid, qty_milli: 7_000 }));
    await call("transfer_stock", { input: { from_uid: from!.uid, to_uid: to!.uid, date: TODAY, lines: all } });
    await call("set_default_warehouse", { uid: to!.uid });
    await expect(call("archive_warehouse", { uid: from!.uid })).rejects.toThrow();
    await books();
  }));

test("goods whose cost nobody had told take the first that is told, as in the program", () =>
  expectAlike(async call => {
    const { books } = await shop(call);
    const part = await call("add_product", {
      input: { sku: "F12", name: "Filtro", kind: "producto", price_minor: 5_034, initial_stock_milli: 25_000 },
    });
    const line = { product_uid: part.uid, description: "Filtro", taxable: true };
    async function sell(qty_milli: number) {
      const lines = [{ ...line, qty_milli, unit_price_minor: 5_034, discount_ppm: 0 }];
      const { uid } = await call("save_sale", { input: { doc_type: "VEN", issue_date: TODAY, lines } });
      return call("effect_sale", { uid, input: { mode: "contado", method: "Efectivo" } });
    }
    const { uid: supplier_uid } = await call("add_supplier", { input: { name: "Sur" } });
    const buy = (qty_milli: number, unit_cost_minor: number) =>
      call("register_purchase", {
        input: {
          supplier_uid,
          issue_date: TODAY,
          receive_stock: true,
          confirmed: true,
          lines: [{ ...line, qty_milli, unit_cost_minor }],
        },
      });
    async function look() {
      await books();
      await call("product_inventory", { uid: part.uid });
      await call("report", { params: { id: "balance_comprobacion" } });
      for (const id of ["utilidad", "ventas_periodo", "ventas_cliente", "ventas_producto", "punto_equilibrio"])
        await call("report", { params: { id } });
      await call("dashboard", {});
      await call("expense_insights", { months: 6 });
      await call("product_insights", { windowDays: 30 });
      await call("customer_insights", {});
    }

    const first = await sell(1_000);
    expect(first.lines[0]!.unit_cost_e4).toBe(null);
    const free = await buy(1_000, 0);
    const wrong = await buy(7_000, 27_450);
    await look();
    await call("void_purchase", { uid: wrong.uid, reason: "Costo mal digitado" });
    await look();
    await buy(7_000, 2_745);
    const { totals, cost_minor } = await sell(10_000);
    expect(totals.net_minor - cost_minor).toBe(22_890);
    await call("void_sale", { uid: first.uid, reason: "Se arrepintió" });
    await call("void_purchase", { uid: free.uid, reason: "No era gratis" });
    await look();
  }));

test("what went to another warehouse forgets the cost of its voided purchase, as in the program", () =>
  expectAlike(async call => {
    const [from, to] = (await call("create_warehouse", { name: "Sala" })).map(one => one.uid) as [string, string];
    const { uid: supplier_uid } = await call("add_supplier", { input: { name: "Sur" } });
    async function sendMistake(name: string) {
      const { uid } = await call("add_product", { input: { sku: name, name, kind: "producto", price_minor: 999 } });
      const goods = { product_uid: uid, qty_milli: 2_000 };
      const buy = (unit_cost_minor: number) => {
        const lines = [{ ...goods, description: name, taxable: true, unit_cost_minor }];
        return call("register_purchase", {
          input: { supplier_uid, issue_date: TODAY, receive_stock: true, confirmed: true, lines },
        });
      };
      const add = (warehouse_uid: string, unit_cost_minor: number | null) =>
        call("add_stock", { input: { warehouse_uid, date: TODAY, lines: [{ ...goods, unit_cost_minor }] } });
      const send = (from_uid: string, to_uid: string) =>
        call("transfer_stock", { input: { from_uid, to_uid, date: TODAY, lines: [goods] } });
      const mistake = await buy(100);
      await send(from, to);
      const undo = () => call("void_purchase", { uid: mistake.uid, reason: "Repetida" });
      const value = async () => (await call("product_inventory", { uid })).analysis?.stock_value_minor;
      return { buy, add, send, undo, value };
    }

    const nail = await sendMistake("Clavo");
    await nail.send(to, from);
    await nail.add(from, null);
    await nail.add(from, 450);
    await nail.undo();
    expect(await nail.value()).toBe(4 * 450);

    const gift = await sendMistake("Regalo");
    await gift.undo();
    await gift.add(to, 0);
    await gift.buy(700);
    expect(await gift.value()).toBe(2 * 700);
  }));

test("the advice writes its figures with the decimal point that the screen reads", () =>
  expectAlike(async call => {
    const { drill } = await shop(call);
    const warehouse_uid = (await call("warehouses", {}))[0]!.uid;
    const line = { product_uid: drill.uid, qty_milli: 1_000 };
    await call("add_stock", { input: { warehouse_uid, date: "2026-02-22", lines: [line] } });
    const lines = [{ ...line, description: "Taladro", unit_price_minor: 9_990, discount_ppm: 0, taxable: true }];
    const { uid } = await call("save_sale", { input: { doc_type: "VEN", issue_date: TODAY, lines } });
    await call("effect_sale", { uid, input: { mode: "contado", method: "Efectivo" } });
    const { analysis } = await call("product_inventory", { uid: drill.uid });
    expect(analysis?.advice.explanation).toContain("velocidad 0.05"); // one unit in twenty days
  }));

test("prices noted before the first rate are what the customer pays, if the user says so, as in the program", () =>
  expectAlike(async (call, unseen) => {
    await unseen("update_business", { patch: { tax_enabled: false } });
    const noted = { kind: "producto", price_minor: 1500 };
    const bread = await call("add_product", { input: { ...noted, name: "Pan", sku: "P" } });
    await call("add_product", { input: { ...noted, name: "Libro", sku: "L", taxable: false } });
    const items = [{ product_uid: bread.uid, qty_milli: 2000 }];
    await call("save_promotion", { input: { name: "Dos", kind: "pack", rule: { items, pack_price_minor: 2500 } } });
    const lines = [{ description: "Pan", qty_milli: 3000, unit_price_minor: 1500, discount_ppm: 0, taxable: true }];
    const input = { doc_type: "VEN", prospect_name: "Eva", issue_date: TODAY, lines };
    const documents = async () => [await call("save_quote", { input }), await call("save_sale", { input })] as const;
    const [quote, sale] = await documents();
    await call("prices_without_vat", {});
    await unseen("update_business", { patch: { tax_enabled: true, prices_with_vat: true } });
    await call("search_products", { query: "" });
    await call("promotions", {});
    await call("convert_quote", { uid: quote.uid });
    expect((await call("sale", { uid: sale.uid })).totals).toMatchObject({ tax_minor: 718, total_minor: 4500 });

    await unseen("update_business", { patch: { tax_enabled: false } });
    const [[dearer, draft], [agreed]] = [await documents(), await documents()];
    await call("set_quote_status", { uid: agreed.uid, status: "aceptada" });
    await unseen("update_business", { patch: { tax_enabled: true, prices_with_vat: false } });
    await call("quote", { uid: dearer.uid });
    await call("quote", { uid: agreed.uid });
    expect((await unseen("business", {})).prices_with_vat).toBe(false);
    expect((await call("sale", { uid: draft.uid })).totals.total_minor).toBe(5355);

    const effect = { mode: "contado", method: "Efectivo", goods_lines: [1] }; // "Pan" is there by now
    expect((await call("effect_sale", { uid: draft.uid, input: effect })).lines[0]!.unit_price_minor).toBe(1500);
    expect((await call("product", { uid: bread.uid })).sellable_milli).toBe(-3000);
  }));

test("the search of everything finds documents by whom they are with, voided ones last, as in the program", () =>
  expectAlike(async call => {
    const { uid: customer_uid } = await call("add_customer", { input: { name: "Ana Muñoz" } });
    const { uid: supplier_uid } = await call("add_supplier", { input: { name: "Muñoz y Cía", rut: "76000123-6" } });
    const line = { description: "Flete", qty_milli: 1000, taxable: true };
    const sold = { issue_date: TODAY, lines: [{ ...line, unit_price_minor: 900, discount_ppm: 0 }] };
    const bought = { supplier_uid, issue_date: TODAY, lines: [{ ...line, unit_cost_minor: 900 }] };
    await call("save_quote", { input: { ...sold, prospect_name: "Hugo Munoz" } });
    const sale = await call("save_sale", { input: { ...sold, doc_type: "VEN", customer_uid } });
    const purchase = await call("register_purchase", {
      input: { ...bought, doc_number: "4471", receive_stock: false },
    });
    await call("void_sale", { uid: sale.uid, reason: "Se arrepintió" });
    await call("void_purchase", { uid: purchase.uid, reason: "Repetida" });
    await call("save_sale", { input: { ...sold, doc_type: "VEN", customer_uid } });
    await call("save_purchase_order", { input: bought });
    for (const query of ["munoz", "ven-1", "4471", "com-000001", ""]) await call("global_search", { query });
  }));

test("what was voided is made anew once, and an unchanged quote stays the one that was sent, as in the program", () =>
  expectAlike(async (call, unseen) => {
    const { uid: product_uid } = await call("add_product", {
      input: { name: "Pan", kind: "producto", price_minor: 900 },
    });
    const { uid: supplier_uid } = await call("add_supplier", { input: { name: "Sur" } });
    const line = { product_uid, description: "Marraqueta", qty_milli: 1000, taxable: true };
    const lines = [{ ...line, unit_price_minor: 900, discount_ppm: 0 }];
    const sale = { doc_type: "VEN", issue_date: TODAY, lines };
    const { uid: replaces_uid } = await call("save_sale", { input: sale });
    const anew = { input: { ...sale, replaces_uid } };
    await expect(call("save_sale", anew)).rejects.toThrow("Anula la venta");
    await call("void_sale", { uid: replaces_uid, reason: "Error" });
    await call("save_sale", anew);
    await expect(call("save_sale", anew)).rejects.toThrow("VEN-000001 ya se registró de nuevo: es VEN-000002");
    expect((await call("sale", { uid: replaces_uid })).replaced_by).toMatchObject([{ number: "VEN-000002" }]);

    const quote = { prospect_name: "Luis", issue_date: TODAY, lines };
    const { uid } = await call("save_quote", { input: quote });
    await call("set_quote_status", { uid, status: "enviada" });
    expect((await call("save_quote", { uid, input: quote })).outdated).toBe(false);
    expect((await call("save_quote", { uid, input: { ...quote, notes: "Con flete" } })).outdated).toBe(true);

    await unseen("update_business", { patch: { tax_enabled: true, tax_rate_user_ppm: 190_000 } });
    const cost = { ...line, qty_milli: 36_000, unit_cost_minor: 0, gross_cost_minor: 1_349 };
    const bought = { supplier_uid, issue_date: TODAY, lines: [cost], receive_stock: true };
    for (const [doc_kind, taxable, doubt] of [
      ["Otro", true, "«Marraqueta» entra al stock de Pan"],
      ["Factura", false, "pierdes su crédito fiscal"],
    ] as const) {
      const input = {
        ...bought,
        doc_kind,
        lines: [{ ...cost, taxable, gross_cost_minor: null, unit_cost_minor: 500 }],
      };
      await expect(call("register_purchase", { input })).rejects.toThrow(doubt);
    }
    const order = { supplier_uid, issue_date: TODAY, lines: [cost] };
    await expect(call("save_purchase_order", { input: order })).rejects.toThrow("«Marraqueta» entra al stock de Pan");
    cost.description = "Pan";
    const purchase = await call("register_purchase", { input: { ...bought, doc_number: "7", doc_kind: "Factura" } });
    expect([purchase.total_minor, purchase.totals.tax_minor]).toEqual([48_564, 7_754]);
    await call("pay_purchase", { uid: purchase.uid, amountMinor: 20_000, method: "Transferencia", date: TODAY });
    const like = { supplierUid: supplier_uid, date: TODAY, totalMinor: 1, productUids: [product_uid] };
    expect(await call("voided_alike", like)).toEqual([]);
    await call("void_purchase", { uid: purchase.uid, reason: "Error" });
    expect(await call("voided_alike", like)).toHaveLength(1);
    const numbered = { ...like, date: "2026-01-01", productUids: [], docNumber: "7" };
    expect(await call("voided_alike", numbered)).toHaveLength(1);
    const corrected = { ...bought, replaces_uid: purchase.uid, keeps_minor: 20_000 };
    expect((await call("register_purchase", { input: corrected })).paid_minor).toBe(20_000);
    expect((await call("product_inventory", { uid: product_uid })).product.cost_e4).toBe(11_336_111);
    expect(await call("voided_alike", like)).toEqual([]);

    // He really paid more than it comes to: what the supplier has is paid back, or pays for something else.
    const [bank] = await call("create_money_account", {
      input: { kind: "banco", name: "Banco", opening_minor: 90_000 },
    });
    const mistyped = { ...bought, doc_number: "8", doc_kind: "Factura", confirmed: true };
    const { uid: whole, total_minor } = await call("register_purchase", { input: mistyped });
    for (const [amountMinor, method] of [
      [total_minor - 9_000, "Efectivo"],
      [9_000, "Transferencia"],
    ] as const)
      await call("pay_purchase", { uid: whole, amountMinor, method, date: TODAY, accountUid: bank!.uid });
    // The bank's line of a payment that is kept stays settled.
    const charge = { date: TODAY, description: "Pago", amount_minor: -9_000 };
    await call("import_bank_statement", { input: { account_uid: bank!.uid, lines: [charge] } });
    const reconciled = async () => (await call("bank_reconciliation", { accountUid: bank!.uid })).reconciled;
    expect(await reconciled()).toBe(1);
    await call("void_purchase", { uid: whole, reason: "Error" });
    expect(await reconciled()).toBe(0);
    const fewer = {
      ...mistyped,
      lines: [{ ...cost, qty_milli: 9_000 }],
      replaces_uid: whole,
      keeps_minor: total_minor,
    };
    await expect(call("register_purchase", { input: { ...fewer, keeps_minor: total_minor + 1 } })).rejects.toThrow(
      "Lo pagado",
    );
    const { uid: paid } = await call("register_purchase", { input: fewer });
    expect(await reconciled()).toBe(1);
    const back = { from_uid: "Pagos de más a proveedores", to_uid: bank!.uid, date: TODAY, amount_minor: 1_000 };
    await call("transfer_money", { input: { ...back, party_uid: supplier_uid } });
    await call("purchase", { uid: paid });
    await call("account_ledger", { uid: (await call("money_accounts", {})).at(-1)!.uid });
    await call("supplier", { uid: supplier_uid });
    await call("money_overview", {});
    await call("journal", { from: "2026-01-01", to: TODAY });
    await call("f22", { year: 2026 });
    await call("void_purchase", { uid: paid, reason: "Error" });
    // What came back counts, also when it is corrected again. Its payments follow its day.
    const again = { ...mistyped, issue_date: "2026-03-02", replaces_uid: paid, keeps_minor: total_minor };
    const { balance_minor } = (await call("money_accounts", {})).at(-1)!;
    expect(balance_minor).toBe(-1_000);
    const { paid_minor, payments } = await call("register_purchase", { input: again });
    expect([paid_minor, payments[0]!.date]).toEqual([total_minor - 1_000, "2026-03-02"]);
    expect((await call("money_accounts", {})).at(-1)!.balance_minor).toBe(0);

    // So did a customer.
    const sell = async (qty_milli: number, voided: string | undefined, effect: object) => {
      const input = { ...sale, lines: [{ ...lines[0]!, qty_milli }], replaces_uid: voided };
      const { uid } = await call("save_sale", { input });
      const how = { mode: "contado", method: "Transferencia", paid_on: "2026-03-12", ...effect };
      await call("effect_sale", { uid, input: how });
      return uid;
    };
    const many = await sell(9_000, undefined, {});
    await call("void_sale", { uid: many, reason: "Error" });
    const more = await sell(12_000, many, { keeps_minor: 9_639, method: "Efectivo" });
    await call("void_sale", { uid: more, reason: "Error" });
    await sell(5_000, more, { keeps_minor: 12_852 });
    const returned = { from_uid: bank!.uid, to_uid: "Pagos de más de clientes", date: TODAY, amount_minor: 900 };
    await call("transfer_money", { input: returned });
    await call("journal", { from: "2026-01-01", to: TODAY });
    await call("f22", { year: 2026 });
    await call("money_overview", {});
  }));

test("a document's number is asked about before a second sale has it, as in the program", () =>
  expectAlike(async call => {
    const lines = [{ description: "Flete", qty_milli: 1000, unit_price_minor: 900, discount_ppm: 0, taxable: true }];
    const reference = { doc_kind: "Boleta", external_number: "105" };
    const sell = async () => {
      const { uid } = await call("save_sale", { input: { doc_type: "VEN", issue_date: TODAY, lines } });
      return call("effect_sale", { uid, input: { mode: "contado", method: "Efectivo" } });
    };
    const [{ uid }, other] = [await sell(), await sell()];
    await call("mark_documented", { uid, reference });
    await call("mark_documented", { uid, reference });
    await expect(call("mark_documented", { uid: other.uid, reference })).rejects.toThrow(
      "Ya anotaste «Boleta 105» en VEN-000001",
    );
    await call("mark_documented", { uid: other.uid, reference: { ...reference, doc_kind: "Factura" } });
    await call("mark_documented", { uid: other.uid, reference: { ...reference, shared: true } });
  }));

test("the sales with a boleta are documented together, as in the program", () =>
  expectAlike(async call => {
    const sold = [];
    for (const [taxable, day, customer] of [
      [true, "2026-03-02"],
      [false, "2026-03-03"],
      [true, "2026-03-04", { name: "Ana", rut: "12.345.678-5" }],
      [true, "2026-03-05", { name: "Sur", rut: "76.543.210-3" }],
      [true, "2026-03-05", { name: "Eva", business_activity: "Peluquería" }],
      [true, TODAY],
    ] as const) {
      const customer_uid = customer && (await call("add_customer", { input: customer })).uid;
      const lines = [{ description: "Flete", qty_milli: 1000, unit_price_minor: 900, discount_ppm: 0, taxable }];
      const { uid } = await call("save_sale", { input: { doc_type: "VEN", customer_uid, issue_date: day, lines } });
      sold.push(uid);
      await call("effect_sale", { uid, input: { mode: "contado", method: "Efectivo" } });
    }
    await call("boletas_to_document", {});
    const days = { first: "2026-03-01", last: "2026-03-13" };
    const { total_minor } = await call("boletas_to_document", days);
    await expect(call("document_boletas", { ...days, seenMinor: total_minor + 1 })).rejects.toThrow();
    await call("document_boletas", { ...days, seenMinor: total_minor });
    for (const uid of sold) await call("sale", { uid });
    await call("f29", { period: "2026-03" });
  }));
