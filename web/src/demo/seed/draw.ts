// The invented business is the same on every load; only its dates follow today.
import { addDays, addMonths } from "../../base";
import { found } from "../operation";
import { clock, part } from "../state";
import { stock } from "../stock";

const random = part(() => ({ state: 20261005 }));

/** From 0 up to 1, by Mulberry32. */
export function draw() {
  random.state = (random.state + 0x6d2b79f5) | 0;
  let bits = Math.imul(random.state ^ (random.state >>> 15), random.state | 1);
  bits ^= bits + Math.imul(bits ^ (bits >>> 7), bits | 61);
  return ((bits ^ (bits >>> 14)) >>> 0) / 2 ** 32;
}

export const below = (limit: number) => Math.floor(draw() * limit);
export const chance = (probability: number) => draw() < probability;
export const pick = <T>(list: readonly T[]) => list[below(list.length)]!;

export const daysAgo = (days: number) => addDays(clock.today, -days);
export const monthsAgo = (months: number) => addMonths(clock.today.slice(0, 7), -months);
export const atLatestToday = (date: string) => (date < clock.today ? date : clock.today);

export const bySku = (sku: string) =>
  found(
    stock.products.find(product => product.sku === sku),
    sku,
  );
