import { sumOf } from "../../base";
import type { JournalEntry, LedgerAccount } from "../../base/api";

/** A reversed manual entry counts, since its reversal cancels it. */
export const counts = (entry: JournalEntry) => entry.status !== "reversado" || entry.origin === "manual";

export const reversible = (entry: JournalEntry) =>
  entry.origin === "manual" && entry.status === "contabilizado" && !entry.reference.endsWith("-R");

interface Amounts {
  debit_minor: number | null;
  credit_minor: number | null;
}

export const sideTotal = (lines: readonly Amounts[], side: keyof Amounts) => sumOf(lines, line => line[side] ?? 0);

/** A line has one side: the amount that was just typed clears the other. */
export function oneSided<Line extends Amounts>(line: Line, before: Line | undefined): Line {
  if (!line.debit_minor || !line.credit_minor) return line;
  return line.debit_minor === before?.debit_minor ? { ...line, debit_minor: null } : { ...line, credit_minor: null };
}

/** The accounts that take lines, as the choices of a list. */
export const accountChoices = (accounts: readonly LedgerAccount[]) =>
  accounts
    .filter(account => account.postable && !account.archived)
    .map(({ code, name }) => ({ value: code, label: `${code} ${name}` }));
