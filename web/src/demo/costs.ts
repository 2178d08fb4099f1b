// What goods cost in the end. They are sold before they come or before anybody tells their cost, and a purchase can be
// a mistake: whenever a product's ledger grows, all of it is followed again.
import { groupBy, sumOf } from "../base";
import type { Movement } from "./stock";

interface Goods {
  qty_milli: number;
  unit_cost_e4: number;
}

/** What left a warehouse before it was there, at the cost that was expected. It is one of the parts that left. */
interface Early extends Goods {
  parts: Goods[];
}

interface Shelf extends Goods {
  early: Early[];
}

/** What somebody typed, after this movement. */
export interface TypedCost {
  movement_id: number;
  unit_cost_e4: number;
}

/** A cost that holds for so many movements, which had none until then. */
interface FirstCost {
  movements: number;
  unit_cost_e4: number;
}

const MOST_ROUNDS = 100;

/** Halves go to the even neighbour, as the program rounds costs. Neither number is negative. */
export function divideEven(value: bigint, by: bigint) {
  const [whole, twice] = [value / by, (value % by) * 2n];
  return Number(twice > by || (twice === by && whole % 2n === 1n) ? whole + 1n : whole);
}

const quantityOf = (goods: Goods[]) => sumOf(goods, one => Math.abs(one.qty_milli));

/** What a unit of them cost, whichever way they moved. */
export const averageOf = (goods: Goods[]) =>
  divideEven(
    goods.reduce((all, one) => all + BigInt(Math.abs(one.qty_milli)) * BigInt(one.unit_cost_e4), 0n),
    BigInt(quantityOf(goods)),
  );

function averageOfAll(shelves: Map<string, Shelf>) {
  const there = [...shelves.values()].filter(shelf => shelf.qty_milli > 0);
  return there.length > 0 ? averageOf(there) : null;
}

const toldCost = ({ origin }: Movement) => origin.charged_e4 ?? origin.told_e4;

export const placeOf = ({ id, origin }: Movement) => origin.place ?? id;

/**
 * The first that anybody told, by a purchase or by hand. None when nobody knows what the goods cost. A typed one was
 * told before any that was paid, wherever its purchase stands in the ledger: afterwards none can be typed.
 */
export function firstCost(ledger: Movement[], typed: TypedCost | undefined): FirstCost | null {
  if (typed) return { ...typed, movements: ledger.filter(one => placeOf(one) <= typed.movement_id).length };
  let held_milli = 0;
  let free: FirstCost | null = null;
  for (const [movements, one] of ledger.entries()) {
    if (one.origin.undone) continue;
    const told_e4 = toldCost(one);
    if (told_e4) return free ?? { movements, unit_cost_e4: told_e4 };
    // What comes for nothing says nothing of the goods that it joins.
    if (told_e4 === 0 && held_milli <= 0) free ??= { movements, unit_cost_e4: 0 };
    held_milli += one.qty_milli;
  }
  return free;
}

function leave(shelf: Shelf, qty_milli: number) {
  const { unit_cost_e4 } = shelf;
  const there_milli = Math.min(qty_milli, Math.max(shelf.qty_milli, 0));
  const parts: Goods[] = [{ qty_milli: there_milli, unit_cost_e4 }];
  if (there_milli < qty_milli) {
    const early = { qty_milli: qty_milli - there_milli, unit_cost_e4, parts };
    parts.push(early);
    shelf.early.push(early);
  }
  shelf.qty_milli -= qty_milli;
  return parts;
}

/** The last that left early takes the cost first: the oldest may be of a month long closed. */
function arrive(shelf: Shelf, goods: Goods) {
  shelf.unit_cost_e4 = shelf.qty_milli > 0 ? averageOf([shelf, goods]) : goods.unit_cost_e4;
  shelf.qty_milli += goods.qty_milli;
  for (let left_milli = goods.qty_milli; left_milli > 0 && shelf.early.length > 0; ) {
    const early = shelf.early.at(-1)!;
    const qty_milli = Math.min(left_milli, early.qty_milli);
    early.parts.push({ ...goods, qty_milli });
    early.qty_milli -= qty_milli;
    left_milli -= qty_milli;
    if (early.qty_milli === 0) shelf.early.pop();
  }
  return [goods];
}

/** What left early and comes back was never missing. */
function comeBack(shelf: Shelf, parts: Goods[]) {
  const missing = shelf.early.filter(one => parts.includes(one));
  shelf.early = shelf.early.filter(one => !missing.includes(one));
  shelf.qty_milli += quantityOf(missing);
  const there = parts.filter(one => !missing.some(early => early === one));
  const qty_milli = quantityOf(there);
  if (qty_milli > 0) arrive(shelf, { qty_milli, unit_cost_e4: averageOf(there) });
  return parts;
}

/** None when it joins the goods that are there at their average. */
function ownCost(one: Movement, place: number, first: FirstCost) {
  const told_e4 = toldCost(one);
  return told_e4 === 0 && one.origin.told_e4 === 0 && place < first.movements ? undefined : told_e4;
}

/**
 * Writes into the movements what they cost, and answers the average of each warehouse and of all. `carried` is what
 * went to another warehouse, with its cost as far as it is known.
 */
function follow(ledger: Movement[], first: FirstCost, carried: Map<Movement, number>) {
  const shelves = new Map<string, Shelf>();
  const moved = new Map<Movement, Goods[]>();
  let cost_e4 = first.unit_cost_e4;

  function carriedCost(left: Movement) {
    if (!carried.has(left)) carried.set(left, averageOf(moved.get(left)!));
    return carried.get(left);
  }

  function move(one: Movement, shelf: Shelf, own_e4 = shelf.unit_cost_e4) {
    const { qty_milli, origin } = one;
    if (origin.undone) return [{ qty_milli, unit_cost_e4: origin.told_e4! }];
    if (qty_milli < 0) return leave(shelf, -qty_milli);
    if (!origin.sold) return arrive(shelf, { qty_milli, unit_cost_e4: own_e4 });
    return comeBack(
      shelf,
      [...moved].flatMap(([left, parts]) => (left.origin.sold === origin.sold ? parts : [])),
    );
  }

  for (const [place, one] of ledger.entries()) {
    const fresh = { qty_milli: 0, unit_cost_e4: averageOfAll(shelves) ?? cost_e4, early: [] };
    const shelf = shelves.get(one.warehouse_uid) ?? fresh;
    shelves.set(one.warehouse_uid, shelf);
    const comesFrom = one.kind === "transferencia_entrada" && ledger[place - 1]!;
    moved.set(one, move(one, shelf, comesFrom ? carriedCost(comesFrom) : ownCost(one, place, first)));
    one.avg_cost_after_e4 = cost_e4 = shelf.unit_cost_e4;
  }
  for (const [one, parts] of moved) one.unit_cost_e4 = averageOf(parts);
  const averages = Object.fromEntries([...shelves].map(([uid, shelf]) => [uid, shelf.unit_cost_e4]));
  return { averages, cost_e4: averageOfAll(shelves) ?? cost_e4 };
}

/** A sold line costs what its goods cost, once all of them have left. */
function costSales(ledger: Movement[], unknown: boolean) {
  const sold = ledger.filter(one => one.origin.sold && one.qty_milli < 0);
  for (const [line, parts] of groupBy(sold, one => one.origin.sold!))
    if (quantityOf(parts) === line.qty_milli) line.unit_cost_e4 = unknown ? null : averageOf(parts);
}

/** Works out what everything in a product's ledger cost, and with it what the sales of these goods cost. */
export function followCosts(ledger: Movement[], typed: TypedCost | undefined) {
  const first = firstCost(ledger, typed);
  // What went to another warehouse before it was there has its cost only in the end, and so has what is sold there.
  const carried = new Map<Movement, number>();
  for (let round = 1; ; round++) {
    const answer = follow(ledger, first ?? { movements: 0, unit_cost_e4: 0 }, carried);
    const unsettled = [...carried].filter(([left, cost_e4]) => left.unit_cost_e4 !== cost_e4);
    if (round === MOST_ROUNDS || unsettled.length === 0) {
      costSales(ledger, !first);
      return answer;
    }
    for (const [left] of unsettled) carried.set(left, left.unit_cost_e4);
  }
}
