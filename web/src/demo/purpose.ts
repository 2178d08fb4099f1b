// What was paid out of the business to its staff, their institutions or the treasury, as the payment's words tell.
import { formatMonth, normalizeText } from "../base";
import { DUTY_WORDS } from "../base/tables";

export const [WAGES, ADVANCES, CONTRIBUTIONS, TAXES] = ["Sueldos", "Anticipo", "Previred", "F29"] as const;
export const OTHER_THING = "Otra cosa";
export type DutyKind = typeof WAGES | typeof ADVANCES | typeof CONTRIBUTIONS | typeof TAXES;
export type Purpose = ReturnType<typeof purposeIn>;

/** "Previred nov con recargo" names both its kind and its month. What it leaves open may be any. */
export function purposeOf(notes: string | null) {
  // The page writes the duty's name first, and after it what the user adds: after "Otra cosa" perhaps its name.
  const [first = "", ...added] = (notes ?? "").split(" · ");
  const named = first === OTHER_THING && added.length > 0 && purposeIn(added.join(" · "));
  return named && named.namesADuty ? named : purposeIn(first);
}

export function purposeIn(typed: string) {
  const text = normalizeText(typed).replace(/[^\p{L}\p{N}]+/gu, " ");
  const named = DUTY_WORDS.filter(({ words }) => words.some(begin => ` ${text} `.includes(` ${begin}`)));
  const ofAdvance = named.some(({ kind }) => kind === ADVANCES); // "anticipo de sueldo"
  const kinds = named.map(({ kind }) => kind).filter(kind => !ofAdvance || kind !== WAGES);
  const words = text.split(" ");
  const years = words.filter(word => /^20..$/.test(word));
  const months = Array.from({ length: 12 }, (_, month) => String(month + 1).padStart(2, "0")).filter(month =>
    words.some(word => word.length >= 3 && formatMonth(`2000-${month}`).startsWith(word)),
  );
  const leaves = (named: string[], is: string) => named.length === 0 || named.includes(is);
  const meet = (one: string[], other: string[]) =>
    one.length === 0 || other.length === 0 || one.some(is => other.includes(is));
  return {
    named: { kinds, years, months },
    /** Both may be of one duty. */
    agreesWith: ({ named }: { named: Record<"kinds" | "years" | "months", string[]> }) =>
      meet(kinds, named.kinds) && meet(years, named.years) && meet(months, named.months),
    namesADuty: kinds.length > 0 && months.length > 0,
    /** None if it leaves a doubt. */
    kind: kinds.length === 1 ? kinds[0] : undefined,
    mayBe: ({ kind, period }: { kind: DutyKind; period: string }) =>
      leaves(kinds, kind) && leaves(years, period.slice(0, 4)) && leaves(months, period.slice(5)),
  };
}
