import { normalizeText } from "../../base";
import type { LreCode, Terms } from "../../base/api";

/** What holds for a person of whom nothing else is said. */
export const noTerms = (): Terms => ({
  contract: "indefinido",
  base_salary: 0,
  weekly_hours: null,
  gratification: "ninguna",
  gratification_amount: 0,
  overtime_surcharge_ppm: null,
  afp: null,
  health: "fonasa",
  health_name: null,
  isapre_plan_uf_e4: null,
  isapre_plan_clp: null,
  afc: false,
  employer_contrib: true,
  accident: true,
  items: [],
  deductions: [],
  family_loads: 0,
  invalid_loads: 0,
  allowance_income: null,
  apv: null,
  region: null,
  comuna: null,
  jornada: null,
  disability: 0,
  pensioner: false,
  young_subsidy: false,
  health_lre_code: null,
  end_cause: null,
});

export const isPartTime = (weekly_hours: number | null) => weekly_hours !== null && weekly_hours <= 30;

/** The kind of working week in the book: what the card says, or else what its hours say. */
export const workingWeek = ({ jornada, weekly_hours }: Terms) => jornada ?? (isPartTime(weekly_hours) ? 201 : 101);

/** An institution's code in the book, whatever the case, accents and blanks of its name. */
export function bookCode(codes: readonly LreCode[], name: string | null) {
  const plain = (text: string) => normalizeText(text).replaceAll(" ", "");
  return codes.find(one => plain(one.name) === plain(name ?? ""))?.code ?? null;
}
