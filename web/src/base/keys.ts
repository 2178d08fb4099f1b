let lastKey = 0;

/** Tells the lines of an editor apart while they have no number yet. */
export const newKey = () => ++lastKey;

const known = new Map<string, number>();

/** Stored rows with their keys. Read again, a row has the one that it had, by `nameOf` what it is about. */
export function withKeys<Row>(rows: readonly Row[], nameOf: (row: Row) => string): (Row & { key: number })[] {
  const taken = new Set<string>();
  return rows.map(row => {
    let name = nameOf(row);
    while (taken.has(name)) name += "+";
    taken.add(name);
    if (!known.has(name)) known.set(name, newKey());
    return { ...row, key: known.get(name)! };
  });
}
