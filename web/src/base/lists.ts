export const sum = (amounts: readonly number[]) => amounts.reduce((total, amount) => total + amount, 0);

export const sumOf = <Item>(items: readonly Item[], amount: (item: Item) => number) =>
  items.reduce((total, item) => total + amount(item), 0);

/** A list whose items may be written `condition && {…}`. */
export type Some<Item> = readonly (Item | false | null | undefined)[];
export const present = <Item>(items: Some<Item>) => items.filter(item => !!item) as Item[];

/** The groups stand in the order in which they first appear. */
export function groupBy<Item, Key>(items: readonly Item[], keyOf: (item: Item) => Key) {
  const groups = new Map<Key, Item[]>();
  for (const item of items) {
    const key = keyOf(item);
    if (!groups.get(key)?.push(item)) groups.set(key, [item]);
  }
  return groups;
}
