import { atRate, MILLION, mulDiv, sum, sumOf, toClp } from "../../base";
import type {
  AllocationBasis,
  ImportCost,
  ImportCostKind,
  ImportDetail,
  ImportGoods,
  LandedCostLine,
  LandedCostSheet,
} from "../../base/api";
import { COST_KINDS } from "./terms";

// What imported goods cost once they stand in the warehouse. The program calculates the same, peso for peso.

interface ImportCharge {
  kind: ImportCostKind;
  amount_clp: number;
  basis: AllocationBasis | null;
  /** A tax credit: paid, but no cost. */
  recoverable: boolean;
}

export interface LandedCostInput {
  items: readonly ImportGoods[];
  costs: readonly ImportCharge[];
  currency_decimals: number;
  /** 0 while none is known. */
  rate_e6: number;
  basis: AllocationBasis;
  vat_ppm: number | null;
  vat_recoverable: boolean;
  notional_insurance_ppm: number | null;
  /** The freight of the transport document, which customs takes instead of the invoice's. */
  customs_freight_clp: number | null;
}

/** Columns of amounts, added line by line. */
const plus = (first: readonly number[], ...more: (readonly number[])[]) =>
  first.map((amount, line) => more.reduce((total, column) => total + column[line]!, amount));

type Weights = readonly (number | bigint)[];

/**
 * Shares that add up to the amount exactly: the pesos left over go to the largest remainders, the earlier line first.
 * A weight below zero counts as none, and without any weight the shares are equal.
 */
export function allocate(amount: number, given: Weights): number[] {
  const weights = given.some(weight => weight > 0)
    ? given.map(weight => (weight > 0 ? BigInt(weight) : 0n))
    : given.map(() => 1n);
  const total = weights.reduce((total, weight) => total + weight, 0n);
  const parts = weights.map(weight => {
    const product = BigInt(amount) * weight;
    const remainder = ((product % total) + total) % total;
    return { share: Number((product - remainder) / total), remainder };
  });
  const left = amount - sum(parts.map(part => part.share));
  for (const part of [...parts].sort((a, b) => Number(b.remainder - a.remainder)).slice(0, left)) part.share++;
  return parts.map(part => part.share);
}

/** What the steps of one sheet share. */
function costing({ items, costs, currency_decimals, rate_e6 }: LandedCostInput) {
  const notes = new Set<string>();
  const line_minor = items.map(item => mulDiv(item.qty_milli, item.unit_price_minor, 1000));
  const fob = line_minor.map(amount => toClp(amount, currency_decimals, rate_e6));
  const none = fob.map(() => 0);

  function weightsFor(cost: ImportCharge, otherwise: AllocationBasis): Weights {
    const basis = cost.basis ?? otherwise;
    if (basis === "valor") return fob;
    const each = items.map(item => (basis === "peso" ? item.weight_g : basis === "volumen" ? item.volume_cm3 : 1) ?? 0);
    if (each.every(figure => figure > 0))
      return items.map((item, line) => BigInt(each[line]!) * BigInt(item.qty_milli));
    notes.add(`Falta el ${basis} de algún producto: ${COST_KINDS[cost.kind].with_article} se repartió por valor.`);
    return fob;
  }
  const spread = (some: readonly ImportCharge[], weights: (cost: ImportCharge) => Weights) =>
    plus(none, ...some.map(cost => allocate(cost.amount_clp, weights(cost))));

  /** A tax: the declaration's amounts where there are any, else what the rates give. */
  function tax(kind: ImportCostKind, weights: Weights, by_rate: number[], credit: boolean) {
    const declared = costs.filter(cost => cost.kind === kind);
    if (declared.length === 0)
      return {
        entered: false,
        total: sum(by_rate),
        paid: by_rate,
        in_cost: credit ? none : by_rate,
        recovered: credit ? sum(by_rate) : 0,
      };
    const costly = declared.filter(cost => !cost.recoverable);
    return {
      entered: true,
      total: sumOf(declared, cost => cost.amount_clp),
      paid: spread(declared, () => weights),
      in_cost: spread(costly, () => weights),
      recovered: recovered(declared),
    };
  }
  return { notes, fob_minor: sum(line_minor), fob, none, weightsFor, spread, tax };
}

const recovered = (costs: readonly ImportCharge[]) => sumOf(costs, cost => (cost.recoverable ? cost.amount_clp : 0));

/** Goods, freight and insurance, as they are paid and as customs sees them. */
function carriage(input: LandedCostInput, { notes, fob, none, weightsFor }: ReturnType<typeof costing>) {
  let [freight, insurance, notional] = [none, none, none];
  for (const cost of input.costs) {
    const shares = (basis: AllocationBasis) => allocate(cost.amount_clp, weightsFor(cost, basis));
    if (cost.kind === "flete") freight = plus(freight, shares(input.basis));
    if (cost.kind === "seguro") insurance = plus(insurance, shares("valor"));
  }

  // Customs declares the transport document's freight, and counts what the invoice's exceeds it by as goods.
  const invoiced = sum(freight);
  const declared = (input.customs_freight_clp ?? -1) < 0 ? invoiced : input.customs_freight_clp!;
  if (declared !== invoiced) {
    notes.add(
      `Valor aduanero con el flete del documento de transporte ($${declared}) en vez del de la factura ` +
        `($${invoiced}): la diferencia se suma a la mercadería, como hace Aduanas.`,
    );
  }
  const customs_freight = allocate(declared, invoiced > 0 ? freight : fob);
  const customs_goods = plus(
    fob,
    freight,
    customs_freight.map(amount => -amount),
  );

  const insured = Math.max(sum(customs_goods), 0); // a mistyped freight may exceed the invoice
  const notional_ppm = input.notional_insurance_ppm ?? 0;
  if (notional_ppm > 0 && input.costs.some(cost => cost.kind === "seguro"))
    notes.add("Hay un seguro contratado: no se usó el seguro teórico.");
  else if (notional_ppm > 0) notional = allocate(atRate(insured, notional_ppm), customs_goods);
  return {
    freight,
    insurance,
    notional,
    customs_freight,
    customs_goods,
    customs_value: plus(fob, freight, insurance, notional),
  };
}

/** What is missing becomes a zero and a note. */
export function importCostSheet(input: LandedCostInput): LandedCostSheet {
  const { items, costs } = input;
  const shared = costing(input);
  const { notes, fob_minor, fob, weightsFor, spread, tax } = shared;
  if (fob_minor > 0 && input.rate_e6 <= 0) notes.add("Falta el tipo de cambio: la mercadería quedó en $0.");
  const { freight, insurance, notional, customs_freight, customs_goods, customs_value } = carriage(input, shared);

  const duty_ppm = items.map(item => item.duty_ppm ?? 0);
  const dutiable = duty_ppm.some(ppm => ppm > 0)
    ? customs_value.map((value, line) => BigInt(value) * BigInt(duty_ppm[line]!))
    : customs_value;
  const duty_by_rate = customs_value.map((value, line) => atRate(value, duty_ppm[line]!));
  const duty = tax("derechos", dutiable, duty_by_rate, false);
  const taxed = plus(customs_value, duty.paid);
  const vat_by_rate = taxed.map(value => atRate(value, input.vat_ppm ?? 0));
  const vat = tax("iva_importacion", taxed, vat_by_rate, input.vat_recoverable);
  if (!vat.entered && input.vat_ppm === null && fob_minor > 0)
    notes.add("Sin tasa de IVA de importación: no se calculó.");

  const locals = costs.filter(cost => !["flete", "seguro", "derechos", "iva_importacion"].includes(cost.kind));
  const local = spread(
    locals.filter(cost => !cost.recoverable),
    cost => weightsFor(cost, input.basis),
  );
  // The notional insurance is never paid.
  const landed = plus(fob, freight, insurance, duty.in_cost, vat.in_cost, local);

  const columns = {
    fob_clp: fob,
    freight_clp: freight,
    insurance_clp: insurance,
    notional_insurance_clp: notional,
    customs_value_clp: customs_value,
    duty_clp: duty.paid,
    vat_clp: vat.paid,
    vat_in_cost_clp: vat.in_cost,
    local_clp: local,
    landed_clp: landed,
  };
  const across = (figure: (column: number[]) => number) =>
    Object.fromEntries(Object.entries(columns).map(([name, column]) => [name, figure(column)])) as Omit<
      LandedCostLine,
      "unit_cost_e4"
    >;
  return {
    ...across(sum),
    fob_minor,
    customs_fob_clp: sum(customs_goods),
    customs_freight_clp: sum(customs_freight),
    duty_clp: duty.total,
    duty_entered: duty.entered,
    vat_entered: vat.entered,
    recoverable_clp: duty.recovered + vat.recovered + recovered(locals),
    items: items.map(({ qty_milli }, line) => ({
      ...across(column => column[line]!),
      unit_cost_e4: qty_milli > 0 ? mulDiv(landed[line]!, 10_000_000, qty_milli) : 0,
    })),
    notes: [...notes],
  };
}

type Currency = Pick<ImportDetail, "currency_code" | "currency_decimals" | "rate_e6">;
type Terms = Currency &
  Pick<
    ImportDetail,
    "allocation_basis" | "vat_ppm" | "vat_recoverable" | "notional_insurance_ppm" | "transport_freight_minor"
  >;
type Amount = Currency & Pick<ImportCost, "amount_minor" | "payable_amount_minor">;
type Cost = Amount & Pick<ImportCost, "kind" | "status" | "allocation_basis" | "recoverable_tax">;

const rateOf = ({ currency_code, rate_e6 }: Currency) => rate_e6 ?? (currency_code === "CLP" ? MILLION : null);

/** A cost in pesos, 0 while no rate is known. Once it is in Dinero it is worth its payable. */
export const costAmountClp = (cost: Amount, of: Currency) =>
  cost.payable_amount_minor ??
  toClp(
    cost.amount_minor,
    cost.currency_decimals,
    rateOf(cost) ?? (cost.currency_code === of.currency_code ? of.rate_e6 : 0) ?? 0,
  );

/** The sheet of an import as it would be stored. */
export function sheetOfImport(terms: Terms, items: ImportGoods[], costs: readonly Cost[]): LandedCostSheet {
  const { currency_decimals, vat_ppm, vat_recoverable, notional_insurance_ppm, transport_freight_minor } = terms;
  const rate_e6 = rateOf(terms) ?? 0;
  const live = costs
    .filter(cost => cost.status === "vigente")
    .map(cost => ({
      ...cost,
      amount_clp: costAmountClp(cost, terms),
      basis: cost.allocation_basis,
      recoverable: cost.recoverable_tax,
    }));
  const sheet = importCostSheet({
    items,
    costs: live,
    currency_decimals,
    rate_e6,
    basis: terms.allocation_basis,
    vat_ppm,
    vat_recoverable,
    notional_insurance_ppm,
    customs_freight_clp:
      transport_freight_minor === null || !rate_e6 ? null : toClp(transport_freight_minor, currency_decimals, rate_e6),
  });
  for (const { kind, currency_code, amount_minor, amount_clp } of live) {
    if (amount_minor > 0 && amount_clp === 0)
      sheet.notes.push(`${COST_KINDS[kind].label} en ${currency_code} no tiene tipo de cambio: no se sumó.`);
  }
  return sheet;
}
