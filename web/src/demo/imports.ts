import { costAmountClp, sheetOfImport } from "../areas/imports/landed-cost";
import { COST_KINDS, costName, isOpen, SET_BY_HAND, STAGES } from "../areas/imports/terms";
import { currencyDecimals, daysBetween, formatPesos, joined, sumOf } from "../base";
import type {
  AllocationBasis,
  ImportCost,
  ImportCostInput,
  ImportCostKind,
  ImportDetail,
  ImportInput,
  ImportItemInput,
  ImportLine,
  ImportStage,
  ImportSummary,
  TransportMode,
} from "../base/api";
import { INCOTERMS } from "../base/tables";
import { supplierOf } from "./customers";
import { paidOf, paymentsOf, recordPayment, voidPayments } from "./money";
import {
  byUid,
  change,
  finds,
  found,
  type Operations,
  refuse,
  required,
  saved,
  sorted,
  stretchOf,
  tell,
  text,
  texts,
  voidReason,
} from "./operation";
import { clock, newUid, nextNumber, now, part } from "./state";
import { divideEven, goodOf, moveStock, productOf, stock } from "./stock";
import { me } from "./users";

type Cost = Omit<ImportCost, "supplier_name" | "payable_paid_minor" | "amount_clp" | "payments">;
type Derived = "supplier_name" | "costs" | "calc" | "has_estimates" | "editable" | "receivable" | "incoterm_info";
export type Import = Omit<ImportDetail, Derived> & { costs: Cost[] };

export const importing = part(() => ({ imports: [] as Import[], lastId: 0 }));

const importOf = (uid: string) => found(byUid(importing.imports, uid), "esa importación");
const supplierName = (uid: string | null) => uid && supplierOf(uid).name;
const pendingOf = (item: ImportLine) => (item.product_uid ? item.qty_milli - item.received_milli : 0);
const hasReceived = (folder: Import) => folder.items.some(item => item.received_milli > 0);
const onItsWay = (folder: Import) => SET_BY_HAND.includes(folder.stage);

/** Ordered, and not here yet. */
export const isUnderWay = (folder: Import) => onItsWay(folder) && folder.stage !== "cotizacion";

/** What a cost's payments name as their source. */
export const costSource = (cost: Cost) => `cost-${cost.id}`;
export const costDocument = (folder: Import, cost: Cost) =>
  `${folder.number} · ${cost.description ?? COST_KINDS[cost.kind].label}`;

function importDetail(folder: Import): ImportDetail {
  return {
    ...folder,
    supplier_name: supplierName(folder.supplier_uid),
    costs: folder.costs.map(cost => ({
      ...cost,
      supplier_name: supplierName(cost.supplier_uid),
      amount_clp: costAmountClp(cost, folder),
      payable_paid_minor: cost.payable_amount_minor === null ? null : paidOf(costSource(cost)),
      payments: paymentsOf(costSource(cost)),
    })),
    calc: sheetOfImport(folder, folder.items, folder.costs),
    has_estimates: folder.costs.some(cost => cost.status === "vigente" && cost.is_estimate),
    editable: onItsWay(folder) && !hasReceived(folder),
    receivable: isUnderWay(folder) && folder.items.some(item => pendingOf(item) > 0),
    incoterm_info: INCOTERMS.find(term => term.code === folder.incoterm) ?? null,
  };
}

function importRow(folder: Import): ImportSummary {
  const {
    uid,
    number,
    stage,
    incoterm,
    transport_mode,
    currency_code,
    fob_minor,
    eta,
    landed_total_clp,
    estimated_landed_clp,
    created_at,
  } = folder;
  const moved = folder.eta_history.filter(change => change.old_eta);
  return {
    uid,
    number,
    supplier_name: supplierName(folder.supplier_uid),
    stage,
    incoterm,
    transport_mode,
    currency_code,
    fob_minor,
    eta,
    eta_changes: moved.length,
    eta_shift_days: moved[0] && eta ? daysBetween(moved[0].old_eta!, eta) : 0,
    landed_total_clp,
    estimated_landed_clp,
    items: folder.items.length,
    created_at,
  };
}

const VIEWS: Record<string, (stage: ImportStage) => boolean> = {
  en_curso: stage => isOpen(stage) && stage !== "cotizacion",
  cotizaciones: stage => stage === "cotizacion",
  cerradas: stage => stage === "cerrada",
  anuladas: stage => stage === "anulada",
};

function moveTo(folder: Import, stage: ImportStage, note: string | null = null) {
  folder.stage_history.push({
    from_stage: folder.stage,
    to_stage: stage,
    changed_at: now(),
    changed_by: me().display_name,
    note,
  });
  folder.stage = stage;
}

function setEta(folder: Import, new_eta: string, reason: string | null) {
  folder.eta_history.push({ old_eta: folder.eta, new_eta, reason, changed_at: now(), changed_by: me().display_name });
  folder.eta = new_eta;
}

function keepLandedCosts(folder: Import) {
  const sheet = sheetOfImport(folder, folder.items, folder.costs);
  Object.assign(folder, { fob_minor: sheet.fob_minor, landed_total_clp: sheet.landed_clp });
  for (const [place, item] of folder.items.entries()) item.landed_unit_cost_e4 = sheet.items[place]!.unit_cost_e4;
  return sheet;
}

/** Goods that came in parts have the average of what each part cost on its day. */
function stockedCost(source_uid: string, { id }: ImportLine) {
  const arrivals = stock.movements.filter(one => one.source_uid === source_uid && one.line_no === id);
  const value = arrivals.reduce((all, one) => all + BigInt(one.qty_milli) * BigInt(one.unit_cost_e4), 0n);
  return arrivals.length ? divideEven(value, BigInt(sumOf(arrivals, one => one.qty_milli))) : null;
}

function checkItem(item: ImportItemInput, place: number, before: ImportLine[]): ImportLine {
  const wrong = (what: string) => refuse(`Línea ${place + 1}: ${what}`, "linea_invalida");
  const { qty_milli, unit_price_minor, weight_g = null, volume_cm3 = null, duty_ppm = null } = item;
  const description = text(item.description) ?? wrong("escribe la descripción del producto.");
  if (qty_milli <= 0) wrong("la cantidad debe ser mayor que cero.");
  if (unit_price_minor < 0) wrong("el precio no es válido.");
  if (duty_ppm !== null && (duty_ppm < 0 || duty_ppm > 1_000_000)) wrong("el arancel debe estar entre 0 % y 100 %.");
  const product = item.product_uid ? productOf(item.product_uid) : null;
  const earlier = product && before.find(one => one.product_uid === product.uid);
  return {
    id: ++importing.lastId,
    product_uid: product?.uid ?? null,
    sku: product?.sku ?? null,
    description,
    qty_milli,
    unit_price_minor,
    weight_g,
    volume_cm3,
    duty_ppm,
    received_milli: 0,
    hs_code: text(item.hs_code),
    landed_unit_cost_e4: null,
    estimated_unit_cost_e4: earlier?.estimated_unit_cost_e4 ?? null,
    stock_unit_cost_e4: null,
  };
}

const HEADER_TEXTS = [
  "origin_country",
  "origin_port",
  "destination_port",
  "purchase_date",
  "production_eta",
  "shipment_date",
  "arrival_date",
  "notes",
] as const;

function checkImport(input: ImportInput, before: ImportLine[]) {
  const {
    currency_code,
    vat_recoverable,
    rate_e6 = null,
    vat_ppm = null,
    notional_insurance_ppm = null,
    transport_freight_minor = null,
  } = input;
  const incoterm = text(input.incoterm)?.toUpperCase() ?? null;
  const term = INCOTERMS.find(one => one.code === incoterm);
  if (incoterm && !term) refuse(`El Incoterm ${incoterm} no está en la guía.`);
  if (rate_e6 !== null && rate_e6 <= 0) refuse("El tipo de cambio no es válido.");
  const supplier_uid = input.supplier_uid ? supplierOf(input.supplier_uid).uid : null;
  if (input.items.length === 0) refuse("Agrega al menos un producto a la importación.", "sin_lineas");
  return {
    ...texts(input, HEADER_TEXTS),
    supplier_uid,
    incoterm,
    incoterm_version: term?.version ?? null,
    transport_mode: text(input.transport_mode) as TransportMode | null,
    allocation_basis: input.allocation_basis as AllocationBasis,
    currency_code,
    currency_decimals: currencyDecimals(currency_code),
    rate_e6,
    vat_ppm,
    vat_recoverable,
    notional_insurance_ppm,
    transport_freight_minor,
    items: input.items.map((item, place) => checkItem(item, place, before)),
  };
}

function addImport(fields: ReturnType<typeof checkImport>) {
  const folder: Import = {
    ...fields,
    uid: newUid("imp"),
    number: nextNumber("IMP"),
    stage: "cotizacion",
    eta: null,
    reception_date: null,
    fob_minor: null,
    landed_total_clp: null,
    estimated_landed_clp: null,
    estimated_at: null,
    void_reason: null,
    created_at: now(),
    costs: [],
    stage_history: [],
    eta_history: [],
    receipts: [],
    timeline: [],
  };
  importing.imports.push(folder);
  return folder;
}

const NOT_BY_HAND: Partial<Record<string, string>> = {
  recibida: "Para pasar a Recibida, registra la recepción de la mercadería.",
  cerrada: "Usa “Cerrar importación” para fijar el costo final.",
  anulada: "Usa “Anular” e indica el motivo.",
};

const openImport = (uid: string) =>
  isOpen(importOf(uid).stage) ? importOf(uid) : refuse("La importación está cerrada.", "estado");
const costOf = (folder: Import, id: number) =>
  found(
    folder.costs.find(cost => cost.id === id && cost.status === "vigente"),
    "ese costo",
  );

function checkCost(folder: Import, input: ImportCostInput) {
  const { currency_code, amount_minor, is_estimate, rate_e6 = null, recoverable_tax = false } = input;
  if (amount_minor <= 0) refuse("El monto debe ser mayor que cero.", "monto");
  if (!rate_e6 && currency_code !== "CLP" && currency_code !== folder.currency_code)
    refuse(`Indica el tipo de cambio de ${currency_code} para este costo.`);
  return {
    ...texts(input, ["description", "supplier_uid", "document_ref", "cost_date"]),
    kind: input.kind as ImportCostKind,
    currency_code,
    currency_decimals: currencyDecimals(currency_code),
    amount_minor,
    rate_e6,
    is_estimate,
    recoverable_tax,
    allocation_basis: text(input.allocation_basis) as AllocationBasis | null,
  };
}

function pay(
  folder: Import,
  cost: Cost,
  amount_minor: number,
  method: string,
  date: string,
  account_uid?: string | null,
) {
  const [detail, link] = [`Importación ${costDocument(folder, cost)}`, `/comex/importacion/${folder.uid}`] as const;
  return recordPayment(
    { kind: "pago", source_uid: costSource(cost), detail, link, amount_minor, method, date },
    account_uid,
  );
}

/** Owes the cost, and pays it at once if the user already has. Answers what the history says of it. */
function takeToMoney(folder: Import, cost: Cost, input: ImportCostInput) {
  me("dinero.registrar");
  const pesos = costAmountClp(cost, folder) || refuse("Falta el tipo de cambio para llevar este costo a Dinero.");
  const date = cost.cost_date ?? clock.today;
  Object.assign(cost, { payable_amount_minor: pesos, payable_due: text(input.due_date) ?? date });
  if (input.payment !== "pagado") return `queda en Dinero que debes (vence ${cost.payable_due})`;
  const { method, number } = pay(
    folder,
    cost,
    pesos,
    required(input.paid_method, "Indica el medio de pago."),
    date,
    input.paid_account_uid,
  );
  return `pagado (${method}) · ${number}`;
}

function voidCost(cost: Cost) {
  Object.assign(cost, { status: "anulado", payable_amount_minor: null, payable_due: null });
  voidPayments(costSource(cost));
}

/** Adds to the import's history and answers it. */
function told(folder: Import, what: string) {
  tell(folder, what);
  return importDetail(folder);
}

function foundImports(view: string, query: string) {
  const wanted = (folder: Import) =>
    (VIEWS[view]?.(folder.stage) ?? true) &&
    finds(
      query,
      folder.number,
      supplierName(folder.supplier_uid),
      folder.notes,
      ...folder.items.map(item => item.description),
    );
  return sorted(
    importing.imports.filter(wanted).reverse(),
    one => `${Number(!isOpen(one.stage))}${one.eta ?? "9999"}`,
  ).map(importRow);
}

export const importOperations = {
  incoterms: () => INCOTERMS,
  list_imports: ({ view, query, stretch }) => stretchOf(foundImports(view, query), stretch),
  count_imports: ({ view, query }) => foundImports(view, query).length,
  import: ({ uid }) => importDetail(importOf(uid)),
  save_import: change(saved("importacion"), ({ input, uid }) => {
    const before = uid ? importOf(uid) : null;
    if (before && !importDetail(before).editable)
      refuse("Esta importación ya tiene mercadería recibida o está cerrada: solo puedes cambiar costos.", "bloqueada");
    const fields = checkImport(input, before?.items ?? []);
    const folder = before ? Object.assign(before, fields) : addImport(fields);
    if (!before) folder.eta = text(input.eta);
    else if (input.eta && input.eta !== folder.eta) setEta(folder, input.eta, null);
    return told(folder, before ? "Importación modificada" : `${folder.number} creada como cotización`);
  }),
  set_import_stage: change("importacion.etapa", ({ uid, stage: wanted, note }) => {
    const stage =
      SET_BY_HAND.find(one => one === wanted) ?? refuse(NOT_BY_HAND[wanted] ?? "Etapa no válida.", "estado");
    const folder = importOf(uid);
    if (!onItsWay(folder)) refuse("La importación ya no cambia de etapa.", "estado");
    if (hasReceived(folder)) refuse("Ya se recibió mercadería: completa la recepción.", "estado");
    if (stage === folder.stage) return importDetail(folder);
    const confirms = folder.stage === "cotizacion";
    if (confirms && folder.currency_code !== "CLP" && !folder.rate_e6)
      refuse("Indica el tipo de cambio antes de confirmar la importación.");
    moveTo(folder, stage, text(note));
    const date = STAGES[stage].date as "purchase_date" | "shipment_date" | "arrival_date" | null;
    if (date) folder[date] ??= clock.today;
    const news = joined(" · ", `Etapa: ${STAGES[stage].label}`, text(note));
    if (!confirms || folder.estimated_at) return told(folder, news);
    const { calc } = importDetail(folder);
    Object.assign(folder, { estimated_landed_clp: calc.landed_clp, estimated_at: now() });
    for (const [place, item] of folder.items.entries()) item.estimated_unit_cost_e4 = calc.items[place]!.unit_cost_e4;
    return told(folder, `${news} · se guardó el costo estimado para compararlo al cerrar`);
  }),
  change_import_eta: change("importacion.eta", ({ uid, eta, reason }) => {
    const folder = importOf(uid);
    const before = folder.eta;
    if (!onItsWay(folder)) refuse("La mercadería ya llegó: la ETA no cambia.", "estado");
    if (before) required(reason, "Indica por qué cambió la fecha de llegada (queda en el historial).", "motivo");
    if (before === eta) return importDetail(folder);
    setEta(folder, eta, text(reason));
    return told(folder, before ? `ETA cambió de ${before} a ${eta}: ${text(reason)}` : `ETA: ${eta}`);
  }),
  receive_import: change("importacion.recibir", ({ uid, lines, date }) => {
    const folder = importOf(uid);
    if (folder.stage === "cotizacion")
      refuse("Confirma la importación (pásala a Ordenada) antes de recibir.", "estado");
    if (!importDetail(folder).receivable) refuse("No hay mercadería pendiente de recibir.", "estado");
    if (!folder.supplier_uid) refuse("Indica el proveedor de la importación antes de recibir.");
    if (lines.length > 0 && lines.every(line => line.qty_milli === 0))
      refuse("Indica qué cantidades llegaron.", "cantidades");
    const number = nextNumber("REC");
    keepLandedCosts(folder);
    for (const item of folder.items) {
      const arrived =
        lines.length > 0 ? (lines.find(line => line.item_id === item.id)?.qty_milli ?? 0) : pendingOf(item);
      if (arrived < 0 || arrived > pendingOf(item))
        refuse(`${item.description}: puedes recibir hasta lo pendiente.`, "cantidades");
      item.received_milli += arrived;
      const good = goodOf(item.product_uid);
      if (good && arrived > 0)
        moveStock(
          good,
          "entrada",
          arrived,
          { type: "IMP", uid, number, date, line_no: item.id },
          item.landed_unit_cost_e4!,
        );
      item.stock_unit_cost_e4 = stockedCost(uid, item);
    }
    folder.receipts.push({ number, date });
    const complete = folder.items.every(item => pendingOf(item) === 0);
    if (complete) moveTo(Object.assign(folder, { reception_date: date }), "recibida", number);
    const what = complete ? "Mercadería recibida completa" : "Recepción parcial";
    return told(folder, `${what} (${number}): stock y costo promedio actualizados al costo puesto en bodega`);
  }),
  close_import: change("importacion.cerrar", ({ uid }) => {
    const folder = importOf(uid);
    if (folder.stage !== "recibida") refuse("Solo se cierra una importación recibida completa.", "estado");
    if (importDetail(folder).has_estimates)
      refuse("Quedan costos estimados: quítalos y agrega los reales antes de cerrar.", "estado");
    const [landed, estimate] = [keepLandedCosts(folder).landed_clp, folder.estimated_landed_clp];
    moveTo(folder, "cerrada");
    const compared =
      estimate === null
        ? null
        : `estimado ${formatPesos(estimate)} · ` +
          `diferencia ${landed < estimate ? "" : "+"}${formatPesos(landed - estimate)}`;
    return told(folder, joined(" · ", `Cerrada: costo final ${formatPesos(landed)}`, compared));
  }),
  void_import: change("importacion.anular", ({ uid, reason }) => {
    const folder = Object.assign(importOf(uid), { void_reason: voidReason(reason) });
    if (folder.stage === "anulada") refuse("La importación ya está anulada.", "estado");
    if (hasReceived(folder))
      refuse("Ya se recibió mercadería: no se puede anular (corrige con un ajuste de inventario).", "estado");
    folder.costs.filter(cost => !cost.is_estimate).forEach(voidCost);
    moveTo(folder, "anulada", folder.void_reason);
    return told(folder, `Anulada: ${folder.void_reason}`);
  }),

  add_import_cost: change("importacion.costo", ({ uid, input }) => {
    const folder = openImport(uid);
    const cost: Cost = {
      ...checkCost(folder, input),
      id: ++importing.lastId,
      status: "vigente",
      created_at: now(),
      payable_due: null,
      payable_amount_minor: null,
    };
    folder.costs.push(cost);
    const toMoney = !cost.is_estimate && (input.payment === "pagado" || input.payment === "por_pagar");
    const news =
      `Costo ${cost.is_estimate ? "estimado" : "real"} ${costName(cost.kind)}: ` +
      `${cost.description ?? COST_KINDS[cost.kind].label}`;
    return told(folder, joined(" · ", news, toMoney ? takeToMoney(folder, cost, input) : null));
  }),
  update_import_cost: change("importacion.costo", ({ uid, costId, input }) => {
    const folder = openImport(uid);
    const cost = costOf(folder, costId);
    if (cost.payable_amount_minor !== null)
      refuse("Este costo ya está en Dinero: anúlalo y regístralo de nuevo.", "bloqueada");
    Object.assign(cost, checkCost(folder, input));
    return told(folder, `${COST_KINDS[cost.kind].label} actualizado`);
  }),
  remove_import_cost: change("importacion.costo", ({ uid, costId, reason }) => {
    const folder = openImport(uid);
    const cost = costOf(folder, costId);
    const { label } = COST_KINDS[cost.kind];
    if (cost.is_estimate) {
      folder.costs = folder.costs.filter(one => one !== cost);
      return told(folder, `Estimado quitado: ${label}`);
    }
    const why = required(reason, "Escribe el motivo: los costos reales se anulan, no se borran.", "motivo");
    voidCost(cost);
    return told(folder, `Costo anulado: ${label} · ${why}`);
  }),
  pay_import_cost: change("importacion.pagar", ({ uid, costId, amountMinor, method, date, accountUid }) => {
    const folder = importOf(uid);
    const cost = costOf(folder, costId);
    const pending = (cost.payable_amount_minor ?? 0) - paidOf(costSource(cost));
    if (pending <= 0) refuse("Este costo no tiene saldo por pagar.", "estado");
    if (amountMinor <= 0 || amountMinor > pending)
      refuse("El monto debe ser mayor que cero y no superar el saldo.", "monto");
    const { number } = pay(folder, cost, amountMinor, method, date, accountUid);
    return told(
      folder,
      `${amountMinor === pending ? "Pago final" : "Abono"} de ${costName(cost.kind)} (${method}) · ${number}`,
    );
  }),
} satisfies Operations;
