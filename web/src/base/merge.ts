import type { PricedLine } from "./arithmetic";

// What another window has stored while the user works on it: he sees that, with what he has changed himself since it
// was opened.

const sameJson = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

/** A value is changed as a whole; but of a list whose rows can be told apart, each by itself. */
export function merge<Value>(stored: Value, typed: Value, opened: Value): Value {
  if (sameJson(typed, opened)) return stored;
  return isNamed(stored) && isNamed(typed) && isNamed(opened) ? (mergeRows(stored, typed, opened) as Value) : typed;
}

/** A record: each of its members by itself. */
export function mergeFields<Values>(stored: Values, typed: Values, opened: Values) {
  const merged = { ...stored };
  for (const name in typed) merged[name] = merge(stored[name], typed[name], opened[name]);
  return merged;
}

type Row = string | ({ key?: number; uid?: string } & Partial<PricedLine>);
const nameOf = (row: Row) => (typeof row === "string" ? row : (row.key ?? row.uid));
const isNamed = (list: unknown): list is Row[] => Array.isArray(list) && list.every(row => nameOf(row) !== undefined);

/** A row that was taken away in one window and changed in the other stays in sight. */
function mergeRows(stored: Row[], typed: Row[], opened: Row[]) {
  const find = (rows: Row[], row: Row) => rows.find(other => nameOf(other) === nameOf(row));
  const isChanged = (row: Row) => !sameJson(row, find(opened, row));
  const left = stored.filter(row => find(typed, row) || isChanged(row));
  const added = typed.filter(row => !find(stored, row) && isChanged(row));
  return [...left.map(row => mergeRow(row, find(typed, row), find(opened, row))), ...added];
}

function mergeRow(stored: Row, typed?: Row, opened?: Row) {
  if (typeof stored !== "object" || typeof typed !== "object" || typeof opened !== "object") return stored;
  // Without VAT and with it, it is one price.
  const price = ({ unit_price_minor, gross_price_minor }: typeof stored) => ({ unit_price_minor, gross_price_minor });
  return { ...mergeFields(stored, typed, opened), ...merge(price(stored), price(typed), price(opened)) };
}
