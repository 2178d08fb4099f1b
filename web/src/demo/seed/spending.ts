// What the shop spends, and what it brings from abroad.
import { addDays } from "../../base";
import type { ExpenseInput, ImportCostInput, ImportInput } from "../../base/api";
import { receivables } from "../dues";
import { spending } from "../expenses";
import { accountOf, cashMovements, money } from "../money";
import { found, sorted } from "../operation";
import { operations as run } from "../operations";
import { ruleValue } from "../rules";
import { withCheckDigit } from "../rut";
import { clock, on } from "../state";
import { bySku, daysAgo, monthsAgo } from "./draw";

const category = (name: string) =>
  found(
    spending.categories.find(one => one.name === name),
    name,
  ).id;
const account = (kind: string) =>
  found(
    money.accounts.find(one => one.kind === kind),
    kind,
  ).uid;

const WITHOUT_VAT = ["Arriendo", "Impuestos y contribuciones", "Honorarios"];
const [CASH, TRANSFER, DEBIT, CREDIT] = ["Efectivo", "Transferencia", "Tarjeta de débito", "Tarjeta de crédito"];

type Spent = [
  day: number,
  category: string,
  description: string,
  units: number,
  unit_minor: number,
  method: string,
  recurring_id?: number,
];

function spentIn(current: boolean): Spent[] {
  const everyMonth: Spent[] = [
    [3, "Combustible", "Bencina de la camioneta", current ? 40.5 : 38, 1289, DEBIT],
    [5, "Arriendo", "Arriendo del local", 1, 650_000, TRANSFER, 1],
    [8, "Transporte", "Fletes a clientes", 1, current ? 40_550 : 38_400, CASH],
    [12, "Internet y telefonía", "Internet y teléfono", 1, 39_990, TRANSFER, 2],
    [14, "Alimentación y comidas", "Almuerzos del equipo", 4, 7490, CASH],
    [17, "Combustible", "Bencina de la camioneta", 32, 1295, DEBIT],
    [21, "Publicidad y marketing", "Avisos en redes sociales", 1, 45_000, CREDIT],
  ];
  const lastMonth: Spent[] = [
    [9, "Viajes y pasajes", "Pasajes a la feria ferretera", 2, 54_900, CREDIT],
    [10, "Alojamiento", "Alojamiento en la feria", 2, 48_000, CREDIT],
    [11, "Peajes y estacionamientos", "Peajes", 6, 3100, CASH],
    [19, "Estudios y capacitación", "Curso de atención de clientes", 1, 89_000, TRANSFER],
    [25, "Electricidad", "Cuenta de la luz", 1, 78_900, TRANSFER],
  ];
  return [...everyMonth, ...(current ? [] : lastMonth)].sort(([a], [b]) => a - b);
}

function spend(date: string, name: string, description: string, more: Partial<ExpenseInput>) {
  const input = {
    date,
    category_id: category(name),
    description,
    total_minor: 0,
    tax_included: !WITHOUT_VAT.includes(name),
    ...more,
  };
  if (date <= clock.today) on(date, () => run.register_expense({ input }));
}

export function seedExpenses() {
  const schedules: [description: string, category: string | null, amount_minor: number, day_of_period: number][] = [
    ["Arriendo del local", "Arriendo", 650_000, 5],
    ["Internet y teléfono", "Internet y telefonía", 39_990, 12],
    ["Contrato de mantención", null, 180_000, 15],
  ];
  for (const [description, name, amount_minor, day_of_period] of schedules) {
    const kind = name ? { direction: "egreso", category_id: category(name) } : { direction: "ingreso" };
    run.save_recurring({
      input: {
        ...kind,
        description,
        amount_minor,
        day_of_period,
        frequency: "mensual",
        starts_on: `${monthsAgo(1)}-01`,
        active: true,
      },
    });
  }
  for (const back of [1, 0])
    for (const [day, name, description, units, unit_minor, paid_method, recurring_id] of spentIn(back === 0))
      spend(addDays(`${monthsAgo(back)}-01`, day - 1), name, description, {
        quantity_milli: units * 1000,
        unit_minor,
        paid_method,
        recurring_id,
      });
  spend(daysAgo(20), "Honorarios", "Honorarios del contador", { total_minor: 180_000, due_date: daysAgo(3) });
  spend(daysAgo(4), "Electricidad", "Cuenta de la luz", { total_minor: 84_350, due_date: daysAgo(-8) });
  run.transfer_money({
    input: {
      from_uid: account("caja"),
      to_uid: account("banco"),
      date: daysAgo(14),
      amount_minor: 400_000,
      notes: "Depósito de efectivo",
    },
  });
}

/**
 * Ten days of the bank account. What was recorded settles itself; the bank's fee and an overdue debt that a customer
 * paid without a word are left for the visitor.
 */
export function seedStatement() {
  const account_uid = account("banco");
  const [from, to] = [daysAgo(11), daysAgo(2)];
  const recorded = cashMovements(account_uid).filter(one => one.status === "vigente" && one.date <= to);
  const [late] = receivables();
  const unrecorded = [
    { date: to, detail: "Comisión mantención cuenta", amount_minor: -12_900 },
    { date: to, detail: `Transferencia de ${late!.party}`, amount_minor: late!.pending_minor },
  ];
  let balance_minor = accountOf(account_uid).opening_minor;
  const lines = sorted([...recorded, ...unrecorded], one => one.date).map(({ date, detail, amount_minor }) => {
    balance_minor += amount_minor;
    return { date, description: detail.toUpperCase(), amount_minor, balance_minor };
  });
  const input = { account_uid, file_name: "cartola.xlsx", lines: lines.filter(line => line.date >= from) };
  on(daysAgo(1), () => run.import_bank_statement({ input }));
}

type Item = [sku: string, units: number, unit_cents: number, weight_g: number];
type Cost = [kind: string, amount_minor: number, currency_code?: string];

const costInput = ([kind, amount_minor, currency_code = "CLP"]: Cost, is_estimate: boolean): ImportCostInput => ({
  kind,
  amount_minor,
  currency_code,
  is_estimate,
  recoverable_tax: kind === "iva_importacion",
});

/** A quotation with its estimated costs, and the ways to take it further on earlier days. */
function quote(age: number, header: Partial<ImportInput>, items: Item[], estimates: Cost[]) {
  const duty_ppm = ruleValue("ARANCEL_GENERAL_PPM")!.value;
  const input: ImportInput = {
    incoterm: "FOB",
    transport_mode: "maritimo",
    origin_country: "China",
    origin_port: "Ningbo",
    destination_port: "San Antonio",
    currency_code: "USD",
    allocation_basis: "valor",
    vat_ppm: 190_000,
    vat_recoverable: true,
    ...header,
    items: items.map(([sku, units, unit_price_minor, weight_g]) => ({
      product_uid: bySku(sku).uid,
      description: bySku(sku).name,
      qty_milli: units * 1000,
      unit_price_minor,
      weight_g,
      duty_ppm,
    })),
  };
  const at = <T>(age: number, work: () => T) => on(daysAgo(age), work);
  const { uid } = at(age, () => run.save_import({ input }));
  for (const cost of estimates) at(age, () => run.add_import_cost({ uid, input: costInput(cost, true) }));
  return {
    uid,
    at,
    stage: (age: number, stage: string) => at(age, () => run.set_import_stage({ uid, stage })),
    delay: (age: number, eta: string, reason: string) => at(age, () => run.change_import_eta({ uid, eta, reason })),
    /** A real cost takes the place of its estimate, and is owed. Answers it. */
    owe: (age: number, cost: Cost, more: Partial<ImportCostInput>) =>
      at(age, () => {
        const estimate = run.import({ uid }).costs.find(one => one.kind === cost[0]);
        if (estimate) run.remove_import_cost({ uid, costId: estimate.id });
        const input = { ...costInput(cost, false), cost_date: clock.today, payment: "por_pagar", ...more };
        return run.add_import_cost({ uid, input }).costs.at(-1)!;
      }),
  };
}

function seedClosedImport(supplier_uid: string, agent_uid: string) {
  const { uid, at, stage, delay, owe } = quote(
    97,
    { supplier_uid, rate_e6: 938_500_000, eta: daysAgo(45) },
    [
      ["CAB-25", 600, 24, 32],
      ["AMP-LED", 400, 52, 60],
    ],
    [
      ["flete", 15_000, "USD"],
      ["agente_aduana", 60_000],
    ],
  );
  stage(95, "ordenada");
  stage(80, "embarcada");
  delay(50, daysAgo(42), "Congestión en puerto de destino");
  stage(42, "arribada");
  const costs: [age: number, cost: Cost, document_ref?: string][] = [
    [42, ["flete", 17_250, "USD"], "BL EJEMPLO-0417"],
    [42, ["seguro", 700, "USD"]],
    [40, ["derechos", 29_930], "DIN 4100123456"],
    [40, ["iva_importacion", 100_461], "DIN 4100123456"],
    [39, ["agente_aduana", 65_000]],
    [38, ["transporte_interno", 28_000]],
  ];
  for (const [age, cost, document_ref] of costs) {
    const { id, amount_clp } = owe(age, cost, {
      document_ref,
      supplier_uid: document_ref?.startsWith("DIN") ? null : agent_uid,
    });
    at(age - 2, () =>
      run.pay_import_cost({
        uid,
        costId: id,
        amountMinor: amount_clp,
        method: TRANSFER,
        date: clock.today,
        accountUid: account("banco"),
      }),
    );
  }
  at(38, () => run.receive_import({ uid, lines: [], date: clock.today }));
  at(30, () => run.close_import({ uid }));
}

export function seedImports() {
  const supplier_uid = run.add_supplier({ input: { name: "Imaginary Tools Factory Co." } }).uid;
  const agent = run.add_supplier({
    input: { name: "Cargas y Aduanas Puerto Inventado Ltda", rut: withCheckDigit(76_000_456), payment_terms_days: 30 },
  });
  seedClosedImport(supplier_uid, agent.uid);

  const { stage, delay, owe } = quote(
    42,
    { supplier_uid, rate_e6: 951_200_000, eta: daysAgo(-9) },
    [
      ["TAL-18V", 60, 2450, 2100],
      ["ATO-SET", 200, 380, 550],
      ["ESC-5", 40, 1690, 4800],
    ],
    [
      ["flete", 85_000, "USD"],
      ["seguro", 3500, "USD"],
      ["agente_aduana", 120_000],
      ["gastos_portuarios", 95_000],
      ["transporte_interno", 110_000],
    ],
  );
  for (const [age, name] of [
    [40, "ordenada"],
    [38, "pagada"],
    [36, "produccion"],
    [12, "embarcada"],
    [11, "en_transito"],
  ] as const)
    stage(age, name);
  delay(9, daysAgo(-14), "El barco salió con atraso");
  delay(3, daysAgo(-18), "Transbordo en un puerto intermedio");
  owe(3, ["flete", 92_000, "USD"], { supplier_uid: agent.uid, due_date: daysAgo(-18) });

  quote(
    2,
    {
      supplier_uid,
      rate_e6: 951_340_000,
      incoterm: "FCA",
      transport_mode: "aereo",
      allocation_basis: "peso",
      origin_port: "Shenzhen",
      destination_port: "Santiago",
    },
    [
      ["FOC-LED", 80, 410, 750],
      ["AMP-LED", 300, 52, 60],
    ],
    [
      ["flete", 31_000, "USD"],
      ["seguro", 1000, "USD"],
      ["agente_aduana", 70_000],
    ],
  );
}
