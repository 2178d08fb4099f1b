import { afterEach, expect, test, vi } from "vitest";
import { addDays, addMonths, sumOf } from "../base";
import { perform as call, openDemo } from ".";

afterEach(() => void vi.useRealTimers());

function openOn(day: string) {
  vi.setSystemTime(new Date(`${day}T12:00:00`));
  openDemo();
}

const DAYS = ["2027-01-01", "2028-02-29", "2026-10-31", "2026-12-15"];

test.each(DAYS)("the invented business holds together on %s", async day => {
  openOn(day);
  const sales = await call("list_sales", { filter: {} });
  expect(sales).toHaveLength(80);
  expect(sales.filter(sale => sale.issue_date > day)).toEqual([]);
  expect(sales.at(-1)!.issue_date < `${day.slice(0, 7)}-01`).toBe(true);
  for (const { uid, name, on_hand_milli } of (await call("inventory_overview", {})).rows) {
    for (const warehouseUid of ["wh-principal", "wh-sala"]) {
      const { kardex } = await call("product_inventory", { uid, warehouseUid });
      expect(
        kardex.filter(entry => entry.balance_milli < 0 || entry.date > day),
        name,
      ).toEqual([]);
    }
    expect(on_hand_milli, name).toBeGreaterThan(0);
  }
  for (const { uid, name, balance_minor } of await call("money_accounts", {})) {
    expect(balance_minor, name).toBeGreaterThanOrEqual(0);
    expect((await call("account_ledger", { uid })).filter(entry => entry.date > day)).toEqual([]);
  }
});

test.each(DAYS)(
  "on %s the statement agrees with the books once its two open lines are taken as suggested",
  async day => {
    openOn(day);
    const accountUid = (await call("money_accounts", {})).find(account => account.kind === "banco")!.uid;
    let view = await call("bank_reconciliation", { accountUid });
    const open = view.lines.filter(line => line.status === "pendiente");
    expect(open.map(line => line.suggestions[0]!.action).sort()).toEqual(["cobrar", "gasto"]);
    expect(view.reconciled).toBeGreaterThan(5);
    for (const { uid, suggestions } of open) {
      const { action: kind, target_uid, category_id } = suggestions[0]!;
      view = await call("reconcile_bank_line", { lineUid: uid, action: { kind, target_uid, category_id } });
    }
    expect(view.orvane_balance_minor).toBe(view.statement_balance_minor);
  },
);

test.each(DAYS)("payroll and taxes open full on %s", async day => {
  openOn(day);
  const month = (back: number) => addMonths(day.slice(0, 7), -back);
  for (const [period, status] of [[month(0), "nueva"] as const, [month(1), "emitida"] as const]) {
    const { rows } = await call("payroll", { period });
    expect(rows.map(row => [row.complete, row.status])).toEqual([
      [true, status],
      [true, status],
    ]);
  }
  expect((await call("previred", { period: month(1) })).total).toBeGreaterThan(0);
  expect(await call("f29", { period: month(1) })).toMatchObject({
    result: { complete: true },
    payroll_tax: { payslips: 2 },
  });
  const declared = await call("f29", { period: month(2) });
  expect(declared.result.codes[91]).toBe(declared.declared!.declared_91);
  const { series } = await call("dashboard", {});
  const sales = declared.docs.filter(doc => doc.direction === "venta");
  expect(sumOf(sales, doc => doc.net_minor + doc.tax_minor)).toBe(
    series.find(one => one.month === month(2))!.sales_minor,
  );
  expect(declared.docs.filter(doc => doc.tax_minor < 0)).toEqual([]);
  const { result } = await call("f22", { year: Number(month(4).slice(0, 4)) });
  expect(result.complete).toBe(true);
  expect(result.codes[1410]).toBeGreaterThan(0);
});

test.each(DAYS)("its books agree with its money, debts and stock on %s", async day => {
  openOn(day);
  const { rows, kpis } = await call("report", { params: { id: "balance_general" } });
  const books = (...codes: string[]) =>
    sumOf(rows, ([, account, amount]) => (codes.includes(String(account).split(" ")[0]!) ? Number(amount) : 0));
  const money = await call("money_overview", {});
  expect(kpis.at(-1)).toMatchObject({ label: "Diferencia", value: 0 });
  expect(books("1.1.01")).toBe(money.accounts.find(account => account.kind === "caja")!.balance_minor);
  expect(books("1.1.01", "1.1.02")).toBe(money.cash_minor);
  expect(books("1.1.03")).toBe(money.receivable_minor);
  expect(books("2.1.01", "2.1.02")).toBe(money.payable_minor);
  const { total_value_minor } = await call("inventory_overview", {});
  expect(Math.abs(books("1.1.05") - total_value_minor)).toBeLessThan(5); // each entry rounds its own cost
});

test("on every day of a month the shop has sold, earns, and does better than a month before", async () => {
  for (let date = "2027-03-01"; date <= "2027-03-31"; date = addDays(date, 1)) {
    openOn(date);
    const home = await call("dashboard", {});
    expect(home.today_profit_minor, date).toBeGreaterThan(0);
    expect(home.month_profit_minor, date).toBeGreaterThan(0);
    expect(home.month_sales_minor, date).toBeGreaterThan(home.month_prev_same_minor);
  }
});

test("the business is saved without a rate of its own as often as the user likes", async () => {
  openDemo();
  const save = (tax_rate_user_ppm: number) => call("update_business", { patch: { tax_rate_user_ppm } });
  expect((await save(0)).tax_rate_user_ppm).toBeNull();
  await expect(save(1_000_000)).rejects.toThrow("La tasa debe estar entre 0 % y 100 %.");
});

test("a refusal leaves everything as it was, and an answer shares nothing with the state", async () => {
  openOn(DAYS[0]!);
  const before = await call("list_users", {});
  const seller = { username: "nuevo", display_name: "Nuevo", roles: ["ventas"], password: "12345678" };
  await expect(call("create_user", { input: seller })).rejects.toThrow("Primero asigna una contraseña");
  (await call("list_users", {}))[0]!.roles.length = 0;
  expect(await call("list_users", {})).toEqual(before);
});

test("with passwords, a seller signs in, is held to his rights, and is audited", async () => {
  openOn(DAYS[0]!);
  for (const uid of ["usr-dueno", "usr-vendedora"]) await call("set_password", { uid, password: "12345678" });
  expect((await call("logout", {})).login_required).toBe(true);
  await expect(call("business", {})).rejects.toMatchObject({ code: "inicio_sesion" });
  await call("login", { username: " Vendedora", password: "12345678" });
  await expect(call("money_accounts", {})).rejects.toMatchObject({ code: "sin_permiso" });
  const offered = [await call("promotions", {}), await call("search_products", { query: "", limit: 100 })];
  expect(new Set(JSON.stringify(offered).match(/"cost_e4":\d+/g))).toEqual(new Set(['"cost_e4":0']));
  const shelves = await call("inventory_overview", {});
  const stocked = [
    shelves,
    await call("warehouses", {}),
    await call("product_inventory", { uid: shelves.rows[0]!.uid }),
  ];
  expect(JSON.stringify(stocked)).not.toMatch(/(cost\w*_e4|(stock|total)_value_minor)":[1-9]/);
  const { uid } = await call("add_customer", { input: { name: "Nueva" } });
  const recovery = { recovery: "demo-sin-clave-real-nada-se-guarda", password: "87654321" };
  await expect(call("recover_password", { ...recovery, username: "vendedora" })).rejects.toThrow("Solo un Dueño");
  await call("recover_password", { ...recovery, username: "dueno" });
  await call("login", { username: "dueno", password: "87654321" });
  expect(await call("audit_log", { query: uid })).toMatchObject([{ user_name: "vendedora", action: "cliente.crear" }]);
});
