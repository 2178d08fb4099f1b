// The ledger of stock. What is on hand is always the sum of its movements.
import { formatDate, formatQty, groupBy, joined, sumOf } from "../base";
import type { DocLine, KardexEntry, ProductSummary } from "../base/api";
import { divideEven, firstCost, followCosts, placeOf, type TypedCost } from "./costs";
import { byUid, found, refuse, sorted } from "./operation";
import { part } from "./state";

export type Product = Omit<
  ProductSummary,
  "on_hand_milli" | "sellable_milli" | "has_movements" | "cost_paid" | "category" | "extra_categories"
>;

/** Where goods come from or go. */
interface Origin {
  /** What somebody said that they cost. Otherwise they have their warehouse's average. */
  told_e4?: number;
  /** What was charged in the end for what came with an order or an import. */
  charged_e4?: number;
  /** The movement in whose place it stands: a mistake, what it corrects, or the last before a count that saw it. */
  place?: number;
  /** A mistake too, whose place in the ledger only matters to a count. */
  corrects?: number;
  /** The sale's line with which they leave or come back. */
  sold?: DocLine;
  /** The import's line with which they come. */
  imported?: number;
  /** Their purchase was voided: they never were there. */
  undone?: boolean;
  /** Their sale was voided. */
  returned?: boolean;
  /** A count found this difference. */
  counted?: boolean;
}

export type Movement = Omit<KardexEntry, "warehouse_name" | "balance_milli"> & {
  product_uid: string;
  warehouse_uid: string;
  origin: Origin;
};

interface Reservation {
  id: number;
  sale_uid: string;
  line: DocLine;
  product_uid: string;
  warehouse_uid: string;
  qty_milli: number;
  dispatched_milli: number;
  status: "activa" | "consumida" | "liberada";
}

export const stock = part(() => ({
  products: [] as Product[],
  warehouses: [
    { uid: "wh-principal", code: "B1", name: "Bodega principal", is_default: true, archived: false },
    { uid: "wh-sala", code: "B2", name: "Sala de ventas", is_default: false, archived: false },
  ],
  movements: [] as Movement[],
  /** By product and warehouse. */
  averages: {} as Record<string, Record<string, number>>,
  /** By product, what somebody typed. */
  typed: {} as Record<string, TypedCost | undefined>,
  reservations: [] as Reservation[],
  allow_negative: true,
}));

export const productOf = (uid: string | null | undefined) => found(byUid(stock.products, uid), "ese producto");
export const warehouseOf = (uid: string) => found(byUid(stock.warehouses, uid), "esa bodega");
export const defaultWarehouse = () => stock.warehouses.find(warehouse => warehouse.is_default)!.uid;

export const namedLines = <Line extends { product_uid: string | null }>({ lines }: { lines: Line[] }) =>
  lines.map(line => ({ ...line, product_name: line.product_uid && productOf(line.product_uid).name }));

/** The products that keep stock. */
export const goods = () => stock.products.filter(product => product.kind === "producto");
export const goodsByName = () => sorted(goods(), good => good.name);
export const goodOf = (uid: string | null | undefined) => byUid(goods(), uid);

export const movementsOf = (product: Product, warehouse?: string | null) =>
  stock.movements.filter(one => one.product_uid === product.uid && (!warehouse || one.warehouse_uid === warehouse));

/** All of the difference that an adjustment or a count belongs to, with what corrected it. */
export const foundWith = ({ source_uid, id, origin: { place = id } }: Movement) =>
  sumOf(stock.movements, one =>
    one.source_uid === source_uid && one.kind === "ajuste" && placeOf(one) === place ? one.qty_milli : 0,
  );

const isCount = ({ origin }: Movement) => !!origin.counted && origin.place === undefined;

/** The goods of a voided document were counted as moved, and only went back afterwards. */
function wentBackLater({ source_uid }: Movement, all: Movement[]) {
  const own = all.filter(one => one.source_uid === source_uid);
  const went = own.filter(one => one.kind !== "ajuste");
  const back = own.filter(one => one.kind === "ajuste" && one.origin.place === undefined);
  const saw = (count: Movement, { date, id }: Movement) => count.date > date || (count.date === date && count.id > id);
  return all.some(
    one => isCount(one) && went.some(moved => saw(one, moved)) && back.some(returned => returned.id > one.id),
  );
}

/** Without what a voided document moved: its goods never came or left, on no day. Unless they were counted so. */
export const validMovementsOf = (product: Product, warehouse?: string | null) =>
  movementsOf(product, warehouse).filter(
    one => (!one.origin.undone && !one.origin.returned) || wentBackLater(one, movementsOf(product, one.warehouse_uid)),
  );

/** As its costs are followed: what corrects a mistake stands in its place. */
const ledgerOf = (product: Product) =>
  movementsOf(product).sort((one, other) => placeOf(one) - placeOf(other) || one.id - other.id);

export const onHand = (product: Product, warehouse?: string) =>
  sumOf(movementsOf(product, warehouse), one => one.qty_milli);

export const averageCost = (product: Product, warehouse: string) =>
  stock.averages[product.uid]?.[warehouse] ?? product.cost_e4;

/** Whether nobody has told yet what it costs. Then its 0 is no cost. */
export const isCostUnknown = (product: Product) =>
  product.kind === "producto" && !firstCost(ledgerOf(product), stock.typed[product.uid]);

function follow(product: Product) {
  const { averages, cost_e4 } = followCosts(ledgerOf(product), stock.typed[product.uid]);
  stock.averages[product.uid] = averages;
  product.cost_e4 = cost_e4;
}

/** Whether goods were bought or entered at a cost, which then makes the product's own. */
export const isCostPaid = (product: Product) =>
  movementsOf(product).some(one => one.kind === "entrada" && !one.origin.undone && (one.origin.told_e4 ?? 0) > 0);

/** Somebody says what it costs, which holds for all that has moved at no cost so far. */
export function typeCost(product: Product, unit_cost_e4: number) {
  const last = product.cost_e4 > 0 ? 0 : (movementsOf(product).at(-1)?.id ?? 0);
  const movement_id = Math.max(last, stock.typed[product.uid]?.movement_id ?? 0);
  stock.typed[product.uid] = unit_cost_e4 > 0 ? { movement_id, unit_cost_e4 } : undefined;
  follow(product);
}

export const activeReservations = () => stock.reservations.filter(one => one.status === "activa");

export const reserved = (product: Product, warehouse?: string) =>
  sumOf(
    activeReservations().filter(
      one => one.product_uid === product.uid && (!warehouse || one.warehouse_uid === warehouse),
    ),
    one => one.qty_milli - one.dispatched_milli,
  );

function valueInFirst(count: number, product: Product) {
  const value = stock.warehouses
    .slice(0, count)
    .reduce((all, { uid }) => all + BigInt(onHand(product, uid)) * BigInt(averageCost(product, uid)), 0n);
  return value < 0n ? -divideEven(-value, 10_000_000n) : divideEven(value, 10_000_000n);
}

/** The signed sum over its warehouses, each at its own average, and never below 0. */
export const stockValue = (product: Product) =>
  onHand(product) > 0 ? Math.max(valueInFirst(stock.warehouses.length, product), 0) : 0;

/** The part of it in the warehouse at this place of the list, rounded so that the parts add up to the whole. */
export const stockValueAt = (place: number, product: Product) =>
  stockValue(product) > 0 ? valueInFirst(place + 1, product) - valueInFirst(place, product) : 0;

/** What came with this document costs what was charged for it, if it was. */
export function chargeFor(product: Product, source_uid: string, chargedFor: (origin: Origin) => number | undefined) {
  for (const { origin } of movementsOf(product).filter(one => one.source_uid === source_uid))
    origin.charged_e4 = chargedFor(origin);
  follow(product);
}

/** The document that moves goods. */
interface Source extends Origin {
  type: string;
  uid: string | null;
  number: string;
  date: string;
  warehouse_uid?: string;
  reason?: string | null;
}

/** The first count that saw where goods of this day were. What corrects a mistake counts as noted in its place. */
const countAfter = (product: Product, warehouse: string, date: string, place = Number.POSITIVE_INFINITY) =>
  sorted(
    movementsOf(product, warehouse).filter(
      one => isCount(one) && (one.date > date || (one.date === date && one.id > place)),
    ),
    one => one.date,
  )[0];

export const isCountedAfter = (product: Product, warehouse: string, date: string) =>
  countAfter(product, warehouse, date) !== undefined;

function write(
  product: Product,
  kind: Movement["kind"],
  qty_milli: number,
  { type, uid, number, date, warehouse_uid = defaultWarehouse(), reason = null, corrects: _, ...origin }: Source,
) {
  warehouseOf(warehouse_uid).archived = false;
  stock.movements.push({
    id: stock.movements.length + 1,
    date,
    product_uid: product.uid,
    warehouse_uid,
    kind,
    document: number,
    source_type: type,
    source_uid: uid,
    qty_milli,
    unit_cost_e4: 0,
    avg_cost_after_e4: 0,
    reason,
    origin,
  });
}

/** It found that much less, since the goods had moved already. */
const correctCount = (count: Movement, product: Product, moved_milli: number, reason?: string | null) =>
  write(product, "ajuste", -moved_milli, {
    type: "AJU",
    uid: count.source_uid,
    number: count.document,
    date: count.date,
    warehouse_uid: count.warehouse_uid,
    reason: joined(" · ", "Ya estaba en lo contado", reason),
    place: count.id,
    counted: true,
  });

/** A count is the truth of its day: what is noted later of the days before only changes what it found. */
export function moveStock(product: Product, kind: Movement["kind"], qty_milli: number, source: Source) {
  const { date, warehouse_uid = defaultWarehouse(), place, corrects, reason } = source;
  const count = countAfter(product, warehouse_uid, date, corrects ?? place);
  const before = count && count.id > 1 && (kind === "entrada" || kind === "salida") ? count.id - 1 : undefined;
  write(product, kind, qty_milli, { ...source, place: place ?? before });
  if (count) correctCount(count, product, qty_milli, reason);
  follow(product);
}

const MOST_NAMED = 3;

export interface Moving {
  product: Product;
  warehouse_uid: string;
  date: string;
  qty_milli: number;
  place?: number;
}

const countOf = ({ product, warehouse_uid, date, place }: Moving) => countAfter(product, warehouse_uid, date, place);

/**
 * Goods that are registered anew moved when the mistaken ones did: the stock ends as the user said when he voided them.
 * None when that tells nothing of these.
 */
export function movedAnew(
  moving: Moving,
  mistaken: { uid: string; issue_date: string } | null | undefined,
  day: string,
) {
  const own = movementsOf(moving.product, moving.warehouse_uid).filter(one => one.source_uid === mistaken?.uid);
  const went = own.find(one => one.kind !== "ajuste");
  const back = own.find(one => one.kind === "ajuste");
  if (!mistaken || !went || !back) return null;
  const first = { ...moving, date: went.date, place: placeOf(went) };
  const count = countOf(first);
  const told = !!count && count.id < back.id; // by whoever voided it
  if (told && back.origin.place === undefined)
    return { ...moving, date: moving.date > back.date ? moving.date : back.date, place: back.id };
  if (mistaken.issue_date === day || (told && moving.date > count.date)) return first;
  const moved = { ...moving, place: placeOf(went) };
  return told || !count === !countOf(moved) ? moved : null;
}

/** Whether a later count saw these goods as if they had moved already: only the user knows. None when there is none. */
export function countedAsMoved(moving: Moving[], answer: boolean | null | undefined) {
  const counted = groupBy(moving.filter(countOf), one => `${one.product.uid} ${one.warehouse_uid}`);
  if (counted.size === 0) return null;
  if (answer !== null && answer !== undefined) return answer;
  const thenOf = (same: Moving[]) =>
    onHand(same[0]!.product, same[0]!.warehouse_uid) + sumOf(same, one => one.qty_milli);
  if ([...counted.values()].some(same => thenOf(same) < 0)) return true; // nobody has less than nothing
  const told = [...counted.values()].map(same => {
    const { product, warehouse_uid } = same[0]!;
    const days = movementsOf(product, warehouse_uid).filter(isCount);
    const day = formatDate(sorted(days, one => one.date).at(-1)!.date);
    const stock = [onHand(product, warehouse_uid), thenOf(same)].map(formatQty);
    return { text: `${product.name} el ${day}`, stock };
  });
  // The page offers both as its answers.
  if (told.length === 1) return refuse([`Después contaste ${told[0]!.text}`, ...told[0]!.stock].join("\n"), "contado");
  const named = told.slice(0, MOST_NAMED).map(({ text, stock }) => `${text}: hay ${stock.join(" o ")}`);
  if (told.length > MOST_NAMED) named.push(`y ${told.length - MOST_NAMED} más`);
  return refuse(`Después contaste ${named.join("; ")}`, "contado");
}

/** As if what these moved went back at once. Answers whether a later count holds without it, and corrects it then. */
function undoInCounts(moved: Movement[], answer: boolean | null | undefined, reason: string) {
  const moving = moved.map(one => ({
    product: productOf(one.product_uid),
    warehouse_uid: one.warehouse_uid,
    date: one.date,
    qty_milli: -one.qty_milli,
    place: placeOf(one),
  }));
  const holds = !!countedAsMoved(moving, answer);
  for (const one of holds ? moving : []) {
    const count = countOf(one);
    if (count) correctCount(count, one.product, one.qty_milli, reason);
  }
  return holds;
}

/** The goods of a voided purchase never were there. False when it had brought none. */
export function takeBack(source: Source, countHolds?: boolean | null) {
  const came = stock.movements.filter(one => one.source_uid === source.uid);
  const reason = `Anulación de ${source.number}`;
  const holds = undoInCounts(came, countHolds, reason);
  for (const one of came) {
    one.origin.undone = true;
    const { product_uid, warehouse_uid, document: number, qty_milli, origin } = one;
    const back = { ...source, ...origin, place: holds ? placeOf(one) : undefined, warehouse_uid, number, reason };
    write(productOf(product_uid), "ajuste", -qty_milli, back);
    follow(productOf(product_uid));
  }
  return came.length > 0;
}

/** What left with the lines of a voided sale comes back. False when nothing had left, or it was there all the same. */
export function bringBack(source: Source, lines: DocLine[], countHolds?: boolean | null) {
  const moved = stock.movements.filter(({ origin }) => origin.sold && lines.includes(origin.sold));
  const left = lines.map(line => moved.filter(one => one.origin.sold === line)).filter(one => one.length > 0);
  const reason = `Anulación de ${source.number}`;
  const holds = undoInCounts(moved, countHolds, reason);
  for (const parts of left) {
    for (const { origin } of parts) origin.returned = true;
    const { product_uid, warehouse_uid, origin } = parts[0]!;
    // What was counted all the same had never left.
    const place = holds ? Math.max(...parts.map(placeOf)) : undefined;
    const qty_milli = -sumOf(parts, one => one.qty_milli);
    write(productOf(product_uid), "ajuste", qty_milli, { ...source, ...origin, warehouse_uid, reason, place });
    follow(productOf(product_uid));
  }
  return left.length > 0 && !holds;
}
