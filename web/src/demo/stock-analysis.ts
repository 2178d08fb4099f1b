// How fast each good sells, how long it lasts, and what to buy.
import { addDays, daysBetween, sumOf } from "../base";
import type { AwaitedGoods, ReorderView, StockAdvice, StockRow } from "../base/api";
import { importing, isUnderWay } from "./imports";
import { byUid, sorted } from "./operation";
import { buying, isAwaited } from "./purchases";
import { selling } from "./sales";
import { clock, part } from "./state";
import { divideEven, type Movement, movementsOf, onHand, type Product, reserved, stockValue } from "./stock";

export const WINDOW_DAYS = 90;
const LEAST_DAYS_WITH_STOCK = 14;
const USUAL_LEAD_DAYS = 7;
const USUAL: ReorderView = {
  safety_days: 7,
  target_coverage_days: 30,
  excess_coverage_days: 180,
  lead_time_days: null,
};

export const reorder = part(() => ({ byProduct: {} as Record<string, ReorderView> }));
export const reorderOf = (product: Product) => reorder.byProduct[product.uid] ?? USUAL;

/** What is on its way, in which document, and when it is expected. */
export function awaited(product: Product): AwaitedGoods[] {
  const ordered = buying.orders
    .filter(isAwaited)
    .map(({ lines, expected_date, ...order }) => ({ ...order, source_type: "OC", lines, date: expected_date }));
  const imported = importing.imports
    .filter(isUnderWay)
    .map(({ items, eta, ...folder }) => ({ ...folder, source_type: "IMP", lines: items, date: eta }));
  const pending = [...ordered, ...imported].map(({ source_type, uid, number, lines, date }) => ({
    source_type,
    source_uid: uid,
    number,
    qty_milli: sumOf<{ product_uid: string | null; qty_milli: number; received_milli: number }>(lines, line =>
      line.product_uid === product.uid ? Math.max(line.qty_milli - line.received_milli, 0) : 0,
    ),
    date,
  }));
  return sorted(
    pending.filter(one => one.qty_milli > 0),
    one => (one.date ?? "9999") + one.number,
  );
}

function salesSpeed(movements: Movement[]) {
  const first = addDays(clock.today, 1 - WINDOW_DAYS);
  const days = Array.from({ length: WINDOW_DAYS }, () => [] as Movement[]);
  for (const movement of movements) days[daysBetween(first, movement.date)]?.push(movement);
  const before = movements.filter(one => one.date < first);
  const isVoid = ({ source_uid }: Movement) => byUid(selling.sales, source_uid)?.commercial_state === "anulada";
  let held = sumOf(before, one => one.qty_milli);
  let [sold_milli, days_with_stock] = [0, 0];
  for (const day of days) {
    const sold = day.filter(one => one.kind === "salida" && ["VEN", "FV"].includes(one.source_type));
    if (held > 0 || sold.length > 0) days_with_stock++;
    sold_milli -= sumOf(sold, one => (isVoid(one) ? 0 : one.qty_milli));
    held += sumOf(day, one => one.qty_milli);
  }
  return { sold_milli, days_with_stock };
}

/** With a decimal point, as the program writes them: the screen puts them into its own form. */
const shown = (value: number, decimals = 2) => value.toFixed(decimals);

/** `position` is in units, `speed` in units a day. */
function advice(position: number, speed: number | null, settings: ReorderView): StockAdvice {
  const none = (kind: StockAdvice["kind"], explanation: string) => ({ kind, quantity_milli: null, explanation });
  if (!speed)
    return none(
      "sin_datos",
      "Faltan datos: se necesitan ventas en al menos 14 días con stock dentro de los últimos 90 días.",
    );
  const lead = settings.lead_time_days ?? USUAL_LEAD_DAYS;
  const safety = speed * settings.safety_days;
  const point = speed * lead + safety;
  if (position / speed > settings.excess_coverage_days)
    return none(
      "exceso",
      `Posición ${shown(position)} u ÷ velocidad ${shown(speed)} u/día = ${shown(position / speed, 1)} ` +
        `días de cobertura, sobre el umbral de ${settings.excess_coverage_days} días.`,
    );
  if (position > point)
    return none(
      "no_comprar",
      `Posición ${shown(position)} u > punto de reorden ${shown(point)} u ` +
        `(velocidad ${shown(speed)} × plazo ${lead} d + seguridad ${shown(safety)}).`,
    );
  const need = speed * (lead + settings.target_coverage_days) + safety - position;
  const units = Math.ceil(Math.max(0, Number(need.toFixed(6))));
  return {
    kind: "comprar",
    quantity_milli: units * 1000,
    explanation:
      `Velocidad ${shown(speed)} u/día × (plazo ${lead} d + cobertura objetivo ${settings.target_coverage_days} d) ` +
      `+ seguridad ${shown(safety)} − posición ${shown(position)} = ${shown(need)} u → ${units} u.`,
  };
}

function statusOf(row: Omit<StockRow, "status">, settings: ReorderView): StockRow["status"] {
  const { coverage_days, next_arrival, last_movement } = row;
  if (row.on_hand_milli <= 0) return "sin_stock";
  if (row.reserved_milli > row.on_hand_milli) return "riesgo_quiebre";
  const low =
    coverage_days !== null && coverage_days < (settings.lead_time_days ?? USUAL_LEAD_DAYS) + settings.safety_days;
  if (low && (!next_arrival || daysBetween(clock.today, next_arrival) > coverage_days)) return "riesgo_quiebre";
  if (row.min_milli > 0 && row.on_hand_milli <= row.min_milli) return "bajo_minimo";
  if (row.advice.kind === "exceso") return "exceso";
  const idle = !last_movement || daysBetween(last_movement, clock.today) >= WINDOW_DAYS;
  return idle && row.sold_milli === 0 ? "sin_movimiento" : "ok";
}

export function stockRow(product: Product): StockRow {
  const { uid, sku, name, unit, min_milli, cost_e4 } = product;
  const [movements, coming, settings] = [movementsOf(product), awaited(product), reorderOf(product)];
  const { sold_milli, days_with_stock } = salesSpeed(movements);
  const known = days_with_stock >= LEAST_DAYS_WITH_STOCK;
  const [on_hand_milli, reserved_milli] = [onHand(product), reserved(product)];
  const in_purchase_milli = sumOf(coming, one => one.qty_milli);
  const future_milli = on_hand_milli - reserved_milli + in_purchase_milli;
  const free = Math.max(on_hand_milli - reserved_milli, 0);
  const row = {
    uid,
    sku,
    name,
    unit,
    on_hand_milli,
    reserved_milli,
    in_purchase_milli,
    future_milli,
    min_milli,
    avg_cost_e4: cost_e4,
    stock_value_minor: stockValue(product),
    sold_milli,
    days_with_stock,
    velocity_milli: known ? divideEven(BigInt(sold_milli), BigInt(days_with_stock)) : null,
    coverage_days: known && sold_milli > 0 ? divideEven(BigInt(free * days_with_stock), BigInt(sold_milli)) : null,
    next_arrival: coming.flatMap(one => one.date ?? []).sort()[0] ?? null,
    last_movement:
      movements
        .map(one => one.date)
        .sort()
        .at(-1) ?? null,
    lead_time_days: settings.lead_time_days,
    advice: advice(future_milli / 1000, known ? sold_milli / 1000 / days_with_stock : null, settings),
  };
  return { ...row, status: statusOf(row, settings) };
}
