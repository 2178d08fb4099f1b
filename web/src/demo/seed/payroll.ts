// The two who work in the shop. Last month's payslips are emitted, this month's are left for the visitor.
import { lastDayOf } from "../../base";
import type { IndicatorsInput } from "../../base/api";
import { operations as run } from "../operations";
import { withCheckDigit } from "../rut";
import { clock, on } from "../state";
import { monthsAgo } from "./draw";

const SOURCE =
  "Valores de ejemplo: indicadores de Previred y tabla del impuesto único del SII de septiembre de 2026; " +
  "aportes del empleador según la Ley 21.735";

const EMPLOYER: [code: string, label: string, rate_ppm: number, payee: string, lre?: number][] = [
  ["sis", "Seguro de invalidez y sobrevivencia (SIS)", 17_800, "seguro_social", 4155],
  ["cuenta_individual", "Cotización del empleador a la cuenta individual (Ley 21.735)", 1000, "afp"],
  ["rentabilidad_protegida", "Cotización con rentabilidad protegida (Ley 21.735)", 9000, "seguro_social"],
  ["expectativa_vida", "Compensación por expectativa de vida (Ley 21.735)", 7200, "seguro_social"],
];

const TAX_BRACKETS: [up_to_utm_e4: number | null, factor_ppm: number, rebate_utm_e4: number][] = [
  [135_000, 0, 0],
  [300_000, 40_000, 5400],
  [500_000, 80_000, 17_400],
  [700_000, 135_000, 44_900],
  [900_000, 230_000, 111_400],
  [1_200_000, 304_000, 178_000],
  [3_100_000, 350_000, 233_200],
  [null, 400_000, 388_200],
];

const AFP_RATES = {
  Capital: 114_400,
  Cuprum: 114_400,
  Habitat: 112_700,
  Modelo: 105_800,
  PlanVital: 111_600,
  Provida: 114_500,
  Uno: 104_600,
};

/** As they fell in 2026; any other year borrows the same days. */
const HOLIDAYS = "01-01 04-03 04-04 05-01 05-21 06-21 06-29 07-16 08-15 09-18 09-19 10-12 10-31 11-01 12-08 12-25";

export const UF_E2 = 4_105_720;

export const indicators = (year: number): IndicatorsInput => ({
  params: {
    uf_e2: UF_E2,
    utm: 71_721,
    imm: 553_553,
    cap_pension_uf_e4: 900_000,
    cap_afc_uf_e4: 1_352_000,
    health_ppm: 70_000,
    afc: {
      worker_indefinite_ppm: 6000,
      employer_indefinite_ppm: 24_000,
      employer_fixed_ppm: 30_000,
      employer_eleven_years_ppm: 8000,
    },
    employer: EMPLOYER.map(([code, label, rate_ppm, payee, lre = null]) => ({ code, label, rate_ppm, payee, lre })),
    accident_ppm: 9300,
    tax_brackets: TAX_BRACKETS.map(([up_to_utm_e4, factor_ppm, rebate_utm_e4]) => ({
      up_to_utm_e4,
      factor_ppm,
      rebate_utm_e4,
    })),
    gratification: { rate_ppm: 250_000, cap_imm_e4: 47_500 },
    overtime_surcharge_ppm: 500_000,
    family_allowance: {
      brackets: [
        { up_to_income: 649_039, amount: 22_601 },
        { up_to_income: 947_990, amount: 13_870 },
        { up_to_income: 1_478_539, amount: 4382 },
        { amount: 0 },
      ],
      full_days: 25,
    },
    apv_b_cap_uf_e4: 500_000,
  },
  afp: Object.entries(AFP_RATES).map(([name, rate_ppm]) => ({ name, rate_ppm })),
  previred_due_day: 13,
  severance: {
    cap_uf_e4: 900_000,
    cap_years: 11,
    vacation_days_per_year: 15,
    obra_days_per_month_e2: 250,
    holidays: [...HOLIDAYS.split(" ").map(day => `${year}-${day}`), `${year + 1}-01-01`],
  },
});

const hireOwner = () =>
  run.save_worker({
    input: {
      name: "Aurora Ficticia del Clavo",
      rut: withCheckDigit(11_111_111),
      is_owner: true,
      position: "Gerenta",
      start_date: `${monthsAgo(19)}-01`,
      terms: { contract: "sin_contrato", base_salary: 1_800_000, afp: "Habitat" },
    },
  });

const hireSalesman = () =>
  run.save_worker({
    input: {
      name: "Tomás Tornillo Inventado",
      rut: withCheckDigit(22_222_222),
      position: "Vendedor",
      start_date: `${monthsAgo(6)}-06`,
      terms: {
        contract: "indefinido",
        base_salary: 650_000,
        weekly_hours: 42,
        gratification: "art50",
        afp: "Modelo",
        afc: true,
        items: [
          { label: "Colación", amount: 40_000, taxable: false, lre: 2301 },
          { label: "Movilización", amount: 30_000, taxable: false, lre: 2302 },
        ],
        family_loads: 1,
        allowance_income: 640_000,
        jornada: 101,
      },
    },
  });

export function seedPayroll() {
  run.save_payroll_settings({ settings: { ccaf: 0, mutual: 1, region: 13, comuna: 13101 } });
  const staff = [hireOwner(), hireSalesman()];
  const payDate = lastDayOf(monthsAgo(1));
  for (const day of [payDate, clock.today])
    on(day, () => {
      const period = day.slice(0, 7);
      run.save_payroll_indicators({ period, indicators: indicators(Number(period.slice(0, 4))), source: SOURCE });
    });
  on(payDate, () => {
    for (const { id: workerId } of staff) run.emit_payslip({ workerId, period: payDate.slice(0, 7), payDate });
  });
}
