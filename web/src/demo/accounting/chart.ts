// The chart of accounts, and the account to which each thing is posted.
import type { AccountingMap, LedgerAccount } from "../../base/api";
import { ACCOUNTING_CONCEPTS, EXPENSE_GROUP_DEFAULTS, LEDGER_ACCOUNTS } from "../../base/tables";
import { spending } from "../expenses";
import { found, refuse } from "../operation";
import { part } from "../state";

export type Concept = (typeof ACCOUNTING_CONCEPTS)[number]["key"];

const DEEPEST_LEVEL = 4;
/** Numbers from here on are kept for "others", which stay last. */
const FIRST_OF_OTHERS = 90;

export const chart = part(() => ({
  accounts: structuredClone(LEDGER_ACCOUNTS),
  map: { concepts: {}, groups: {} } as AccountingMap,
}));

const find = (code: string | null | undefined) => chart.accounts.find(account => account.code === code);
export const ledgerAccountOf = (code: string) => found(find(code), "esa cuenta");
export const postable = (code: string | undefined) => (find(code)?.postable ? find(code) : undefined);

/** A default that has become a grouping account is stood in for by its first sub-account. */
const byDefault = (code: string): LedgerAccount =>
  find(`${code}.01`) ? byDefault(`${code}.01`) : ledgerAccountOf(code);

export const conceptAccount = (concept: Concept) =>
  postable(chart.map.concepts[concept]) ??
  byDefault(ACCOUNTING_CONCEPTS.find(one => one.key === concept)!.default_code);

export const groupAccount = (group: string) => {
  const code = EXPENSE_GROUP_DEFAULTS[group];
  return postable(chart.map.groups[group]) ?? (code ? byDefault(code) : conceptAccount("otros_gastos"));
};

export const appliedMap = (): AccountingMap => ({
  concepts: Object.fromEntries(ACCOUNTING_CONCEPTS.map(({ key }) => [key, conceptAccount(key).code])),
  groups: Object.fromEntries(
    spending.categories
      .map(one => one.group_name)
      .sort()
      .map(group => [group, groupAccount(group).code]),
  ),
});

export function chooseAccounts(map: AccountingMap) {
  for (const code of [...Object.values(map.concepts), ...Object.values(map.groups)])
    if (!postable(code)) refuse(`La cuenta ${code} no existe o es de agrupación: elige una cuenta de detalle.`);
  chart.map = map;
}

/** From now on the parent only groups, and what was posted to it goes to its first sub-account. */
function handDown(parent: LedgerAccount, child_code: string) {
  chart.map = appliedMap();
  for (const choices of [chart.map.concepts, chart.map.groups])
    for (const [key, code] of Object.entries(choices)) if (code === parent.code) choices[key] = child_code;
  parent.postable = false;
}

export function addSubAccount(
  parent_code: string | null | undefined,
  names: Pick<LedgerAccount, "name" | "simple_name">,
) {
  const parent = find(parent_code) ?? refuse("Elige la cuenta madre.");
  if (parent.level >= DEEPEST_LEVEL) refuse(`Se permiten hasta ${DEEPEST_LEVEL} niveles de cuentas.`);
  const taken = chart.accounts
    .filter(one => one.parent_code === parent.code)
    .map(one => Number(one.code.slice(parent.code.length + 1)))
    .filter(number => number < FIRST_OF_OTHERS);
  const code = `${parent.code}.${String(Math.max(0, ...taken) + 1).padStart(2, "0")}`;
  if (find(code)) refuse("Esa cuenta no admite más subcuentas.");
  if (parent.postable) handDown(parent, code);
  chart.accounts.push({ ...parent, ...names, code, parent_code: parent.code, postable: true, level: parent.level + 1 });
  chart.accounts.sort((a, b) => (a.code < b.code ? -1 : 1));
}
