import { expect, test } from "vitest";
import type { TermsInput } from "../base/api";
import { type Call, expectAlike, TODAY } from "./both";
import { indicators } from "./seed/payroll";

const period = "2026-01";
const refused = (answer: Promise<unknown>) => expect(answer).rejects.toThrow();

const hire = async (call: Call, rut: string, name: string, terms: Partial<TermsInput>, more = {}) => {
  const input = { rut, name, start_date: "2022-05-31", ...more };
  const all = { contract: "indefinido", base_salary: 900_000, weekly_hours: 42, afp: "habitat", afc: true, ...terms };
  return (await call("save_worker", { input: { ...input, terms: all } })).id;
};

test("a payslip goes from the worker to the book as in the program, and stays as it was emitted", () =>
  expectAlike(async call => {
    const workerId = await hire(call, "12.345.678-5", "Rosa", {
      gratification: "art50",
      health: "isapre",
      health_name: "banmedica",
      isapre_plan_uf_e4: 35_000,
      apv: { regime: "b", amount_clp: 20_000 },
      items: [{ label: "Colación", amount: 40_000, taxable: false }],
      family_loads: 2,
      allowance_income: 700_000,
    });
    const dates = { start_date: "2026-01-10", end_date: "2026-01-31", active: false };
    const passing = await hire(call, "11111111-1", "Bruno", { contract: "plazo_fijo", afp: "modelo" }, dates);
    const owner = await hire(
      call,
      "22222222-2",
      "Zoila",
      { contract: "sin_contrato", afp: "Otra" },
      { is_owner: true },
    );
    await refused(hire(call, "12345678-5", "Repetida", {}));
    await call("payroll", { period });
    await call("save_payroll_indicators", { period: "2025-12", indicators: indicators(2026), source: "Previred" });
    await call("payroll_indicators", { period });
    await call("payslip", { workerId: owner, period });
    for (const month of ["2024-03", "2024-04", "2034-01"]) await call("payslip", { workerId, period: month });
    await refused(call("emit_payslip", { workerId, period, payDate: "2026-01-31" }));
    await call("save_payroll_indicators", { period, indicators: indicators(2026) });

    const month = {
      days: 28,
      overtime_hours_e2: 750,
      items: [{ label: "Bono", amount: 600_000 }],
      deductions: [{ label: "Préstamo", amount: 10_000 }],
      advance: 50_000,
      card_amounts: [{ label: "Colación", amount: 25_000 }],
    };
    await call("save_payslip", { workerId: owner, period, month });
    await call("discard_payslip", { workerId: owner, period });
    await call("save_payslip", { workerId, period, month });
    await refused(call("emit_payslip", { workerId, period, payDate: "2025-12-31" }));
    const { id, worker } = await call("emit_payslip", { workerId, period, payDate: "2026-02-02" });
    await call("emit_payslip", { workerId: passing, period, payDate: "2026-01-31" });
    await refused(call("save_payslip", { workerId, period, month }));
    await call("save_worker", { id: workerId, input: { ...worker, terms: { ...worker.terms, base_salary: 5e6 } } });
    await refused(call("save_payroll_settings", { settings: { region: 5, comuna: 13101 } }));
    for (const settings of [{}, { ccaf: 2, mutual: 0, region: 5, comuna: 5101 }, { comuna: 8101 }]) {
      await call("save_payroll_settings", { settings });
      await call("previred", { period });
      await call("lre", { period });
    }
    await call("payroll", { period });
    await call("f22", { year: 2026 });
    await call("save_f29_inputs", { period: "2026-02", inputs: { manual: { 48: 1 } } });
    await call("save_f29_inputs", { period: "2026-02", inputs: {} });

    await call("mark_f29_declared", { period: "2026-02", declared77: 0, declared91: 0 });
    await refused(call("void_payslip", { id: id!, reason: "Otro sueldo" }));
    await call("reopen_f29", { period: "2026-02", reason: "Rectificación" });
    await call("void_payslip", { id: id!, reason: "Otro sueldo" });
    await call("payroll", { period });

    const form = { end_date: "2026-02-28", cause: "necesidades_empresa", pending_vacation_days_e2: 550 } as const;
    await call("severance", { workerId, form });
    await call("severance", { workerId: owner, form: { ...form, end_date: "2026-06-30" } });
    await call("severance", { workerId, form: { ...form, cause: "conclusion_obra", base_172: 9e6, afc_offset: 1e8 } });
    await refused(call("severance", { workerId, form: { ...form, vacation_base: -1 } }));
  }));

test("wages, contributions and the F29 wait among the payments as in the program, each once", () =>
  expectAlike(async call => {
    const opening = { opening_minor: 9_000_000, opening_date: "2026-01-01" };
    const [account] = await call("create_money_account", { input: { kind: "banco", name: "Banco", ...opening } });
    const bank = account!.uid;
    const people = [await hire(call, "12.345.678-5", "Rosa", {}), await hire(call, "11111111-1", "Bruno", {})];
    for (const period of ["2025-12", "2026-02", "2026-03"]) {
      await call("save_payroll_indicators", { period, indicators: indicators(2026) });
      for (const workerId of people.slice(period === "2026-03" ? 1 : 0)) {
        await call("save_payslip", { workerId, period, month: { advance: 70_000 } });
        await call("emit_payslip", { workerId, period, payDate: `${period}-28` });
      }
    }
    const fee = { category_id: 8, description: "Contador", total_minor: 180_000, tax_included: false };
    const paid = { paid_method: "Cheque", paid_minor: 152_550, paid_on: "2026-03-20" };
    await call("register_expense", { input: { ...fee, date: "2026-03-10", due_date: "2026-04-20", ...paid } });
    const look = async () => {
      await call("money_calendar", { days: 60 });
      await call("money_overview", {});
      for (const period of ["2026-02", "2026-03"]) await call("pending_payroll", { period });
      await call("pending_duties", {});
    };
    await look();
    await call("save_f29_inputs", { period: "2026-03", inputs: { manual: { 151: 27_450 } } });
    await look();
    const wages = "Sueldos e impuestos";
    for (const [from_uid, to_uid, date, amount_minor, notes] of [
      [bank, wages, "2026-03-14", 70_000, null],
      [bank, wages, "2026-03-28", 300_000, "Sueldo de Bruno"],
      [bank, wages, "2026-04-19", 30_000, null],
      [bank, wages, "2026-03-20", 100_000, "Previred marzo 2026"],
      [bank, wages, "2026-03-12", 900_000, "Previred"],
      [wages, bank, "2026-03-13", 900_000, null],
      [bank, wages, "2026-04-20", 120_000, "pago sueldo Bruno feb."],
      [bank, wages, "2026-04-20", 120_000, "Otra cosa · marzo"],
      [bank, wages, "2026-04-20", 1_500_000, "Sueldos y Previred de FEBRERO 2026"],
      [bank, wages, "2026-02-14", 70_000, "Otra cosa · Rosa"],
      [bank, wages, "2026-01-13", 50_000, "Previred diciembre"],
      [wages, bank, "2026-01-14", 50_000, null],
      [bank, wages, "2025-12-28", 900_000, "Sueldos diciembre 2025"],
      [wages, bank, "2025-12-30", 250_000, "rebotó un sueldo"],
    ] as const) {
      await call("transfer_money", { input: { from_uid, to_uid, date, amount_minor, notes } });
      await look();
    }
    await call("dashboard", {});
    await call("create_money_account", { input: { kind: "billetera", name: "Móvil", opening_minor: -884_227 } });
    await call("dashboard", {});
    for (const id of ["utilidad", "punto_equilibrio", "estado_resultados", "balance_general", "libro_diario"])
      await call("report", { params: { id, from: "2026-02-01", to: TODAY } });
  }));
