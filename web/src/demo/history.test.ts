// Histories of trade drawn by chance reach the orders of events that nobody thinks of. To look further, add seeds.
import { expect, test } from "vitest";
import { addDays } from "../base";
import { type Call, expectAlike, TODAY } from "./both";

const SEEDS = [19, 28, 34]; // between them they void a draft of $0, a sale dispatched in parts and one of long ago
const DEEDS = 90;

type Pick = <T>(choices: readonly T[]) => T;
type Shop = Awaited<ReturnType<typeof openShop>>;

function dice(seed: number): Pick {
  let state = seed * 7919;
  return choices => {
    state = (state * 48271) % 2147483647;
    return choices[state % choices.length]!;
  };
}

async function openShop(call: Call, pick: Pick) {
  for (const kind of ["caja", "banco"])
    await call("create_money_account", { input: { kind, name: kind, opening_minor: 0, opening_date: "2025-01-01" } });
  const goods: string[] = [];
  for (const stock_policy of ["general", "bloquear", "vender", "reservar"]) {
    const held = { cost_minor: pick([0, 333]), initial_stock_milli: pick([0, 5000]), stock_policy };
    const input = { name: stock_policy, sku: stock_policy, kind: "producto", price_minor: 999, ...held };
    goods.push((await call("add_product", { input })).uid);
  }
  const service = { name: "Flete", sku: "F", kind: "servicio", price_minor: 5, cost_minor: 3 };
  const sold = [...goods, (await call("add_product", { input: service })).uid, null];
  const warehouses = (await call("create_warehouse", { name: "Sala" })).map(one => one.uid);
  const qty = () => pick([1000, 2000, 2500, 7000]);
  const lines = <More>(more: () => More) =>
    Array.from({ length: pick([1, 2, 3]) }, () => ({
      product_uid: pick(sold),
      description: "x",
      qty_milli: qty(),
      taxable: pick([true, true, false]),
      ...more(),
    }));
  return {
    goods,
    warehouses,
    customer_uid: (await call("add_customer", { input: { name: "Ana" } })).uid,
    supplier_uid: (await call("add_supplier", { input: { name: "Sur", payment_terms_days: 30 } })).uid,
    qty,
    date: () => addDays(TODAY, -pick([0, 0, 3, 20, 50, 100])), // the sales speed looks back 90 days
    method: () => pick(["Efectivo", "Transferencia", "Tarjeta de débito"]),
    soldLines: () => lines(() => ({ unit_price_minor: pick([0, 999, 1500]), discount_ppm: pick([0, 75_000]) })),
    boughtLines: () => lines(() => ({ unit_cost_minor: pick([0, 101, 777]) })),
  };
}

function selling(call: Call, pick: Pick, { customer_uid, date, method, soldLines }: Shop) {
  const [sales, quotes] = [["unknown"], ["unknown"]];
  async function sell() {
    const head = { doc_type: pick(["VEN", "FV"]), customer_uid: pick([customer_uid, customer_uid, null]) };
    const { uid } = await call("save_sale", { input: { ...head, issue_date: date(), lines: soldLines() } });
    sales.push(uid);
    const input = { mode: pick(["contado", "credito"]), method: method(), due_date: pick([TODAY, TODAY, date()]) };
    await call("effect_sale", { uid: pick([uid, uid, uid, pick(sales)]), input });
  }
  async function dispatch() {
    const row = pick(await call("pending_dispatches", {}));
    if (row) await call("dispatch_items", { id: row.id, qtyMilli: pick([500, row.pending_milli]), date: date() });
  }
  async function quote() {
    const input = { prospect_name: "Luis", issue_date: date(), valid_until: pick([null, date()]), lines: soldLines() };
    quotes.push((await call("save_quote", { input })).uid);
  }
  const undo = () => call("void_sale", { uid: pick(sales), reason: "Error" });
  return [
    ...[sell, sell, sell, dispatch, dispatch, dispatch, undo, undo, quote],
    () => call("register_payment", { uid: pick(sales), amountMinor: 500, method: method(), date: TODAY }),
    () => call("set_documentation_not_applicable", { uid: pick(sales) }),
    () => call("set_quote_status", { uid: pick(quotes), status: pick(["enviada", "anulada", "aceptada"]) }),
    async () => sales.push((await call("convert_quote", { uid: pick(quotes) })).uid),
  ];
}

function buying(call: Call, pick: Pick, { supplier_uid, date, method, boughtLines }: Shop) {
  const [purchases, orders] = [["unknown"], ["unknown"]];
  const document = () => ({ supplier_uid, issue_date: date(), lines: boughtLines() });
  async function buy() {
    const input = { ...document(), receive_stock: pick([true, true, false]), paid_method: pick([null, method()]) };
    purchases.push((await call("register_purchase", { input })).uid);
  }
  async function order() {
    const input = { ...document(), expected_date: pick([null, date(), addDays(TODAY, 9)]) };
    const { uid } = await call("save_purchase_order", { input });
    orders.push(uid);
    await call("issue_purchase_order", { uid });
  }
  const arrived = () => pick([[], [{ line_no: 1, qty_milli: 1000 }]]);
  return [
    buy,
    order,
    () => call("pay_purchase", { uid: pick(purchases), amountMinor: 100, method: method(), date: TODAY }),
    () => call("void_purchase", { uid: pick(purchases), reason: "Error" }),
    () => call("receive_purchase_order", { uid: pick(orders), date: date(), lines: arrived() }),
    () => call("void_purchase_order", { uid: pick(orders), reason: "Error" }),
  ];
}

function storing(call: Call, pick: Pick, { goods, warehouses, qty, date }: Shop) {
  const document = <More>(more: More) => ({
    warehouse_uid: pick(warehouses),
    date: date(),
    lines: [{ product_uid: pick(goods), qty_milli: qty(), ...more }],
  });
  function transfer() {
    const { warehouse_uid: from_uid, ...rest } = document({});
    return call("transfer_stock", { input: { ...rest, from_uid, to_uid: warehouses.find(uid => uid !== from_uid)! } });
  }
  function adjust() {
    const counted = document({ qty_milli: pick([0, -1000, 3000]) });
    return call("adjust_stock", { input: { ...counted, kind: pick(["ajuste", "conteo"]), reason: "Merma" } });
  }
  return [
    transfer,
    adjust,
    () => call("add_stock", { input: document({ unit_cost_minor: pick([null, 0, 450]) }) }),
    () => call(pick(["set_default_warehouse", "archive_warehouse"] as const), { uid: pick(warehouses) }),
    () => call("update_inventory_settings", { settings: { allow_negative: pick([true, true, false]) } }),
  ];
}

test.each(SEEDS)("history %i leaves the same sales, purchases, stock and money as in the program", seed =>
  expectAlike(async call => {
    const pick = dice(seed);
    const shop = await openShop(call, pick);
    const deeds = [selling, buying, storing].flatMap<() => Promise<unknown>>(trade => trade(call, pick, shop));
    let refused = 0;
    for (let done = 0; done < DEEDS; done++) await pick(deeds)().catch(() => refused++);
    expect(refused).toBeLessThan(DEEDS * 0.8); // two sides that refused everything would be alike too

    for (const uid of shop.goods) {
      await call("product_inventory", { uid });
      await call("price_history", { productUid: uid });
    }
    for (const { uid } of await call("money_accounts", {})) await call("account_ledger", { uid });
    for (const list of [
      "inventory_overview",
      "warehouses",
      "stock_documents",
      "list_quotes",
      "list_purchase_orders",
    ] as const)
      await call(list, {});
    for (const filter of [{ view: "todas" }, { view: "anuladas" }, { query: "-0" }]) {
      for (const list of ["list_sales", "count_sales", "list_purchases", "purchase_sums"] as const)
        await call(list, { filter });
    }
  }),
);
