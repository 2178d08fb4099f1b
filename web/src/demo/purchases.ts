import { pesosOf } from "../areas/catalog/pricing";
import { hidesVat, isBoleta, isGuide, siiTypeOf } from "../areas/documents/kinds";
import {
  addDays,
  formatMoney,
  formatQty,
  groupBy,
  joined,
  mulDiv,
  netFromGross,
  normalizeText,
  present,
  sumOf,
} from "../base";
import type {
  BuyLineInput,
  DocPayment,
  PurchaseDetail,
  PurchaseFilterInput,
  PurchaseInput,
  PurchaseLine,
  PurchaseOrderDetail,
  PurchaseOrderLine,
  PurchaseOrderSummary,
  PurchaseSummary,
} from "../base/api";
import { vatRate } from "./business";
import { corrected, isCorrected, takePlace } from "./corrected";
import { averageOf, placeOf } from "./costs";
import { supplierOf } from "./customers";
import { priceBuyLines } from "./lines";
import {
  checkPayment,
  followDay,
  type Kept,
  keepPayments,
  paidBeyond,
  paidOf,
  paymentState,
  paymentsOf,
  recordPayment,
  settledBy,
  voidPayment,
  voidPayments,
} from "./money";
import {
  byUid,
  change,
  finds,
  found,
  newestFirst,
  type Operations,
  refuse,
  saved,
  stretchOf,
  tell,
  text,
  voidReason,
  withoutZeros,
} from "./operation";
import { clock, newUid, nextNumber, part } from "./state";
import {
  chargeFor,
  countedAsMoved,
  defaultWarehouse,
  goodOf,
  goods,
  movedAnew,
  moveStock,
  namedLines,
  productOf,
  stock,
  takeBack,
} from "./stock";
import { can } from "./users";

type Order = Omit<PurchaseOrderDetail, "supplier_name" | "total_minor" | "purchases" | "lines"> & {
  lines: Omit<PurchaseOrderLine, "invoiced_milli">[];
};
type Purchase = Omit<
  PurchaseDetail,
  | "supplier_name"
  | "payment_state"
  | "total_minor"
  | "paid_minor"
  | "order_number"
  | "payments"
  | "beyond"
  | "counted"
  | "replaced_by"
>;

export const buying = part(() => ({ orders: [] as Order[], purchases: [] as Purchase[] }));

export const livePurchases = () => buying.purchases.filter(purchase => purchase.status === "registrada");
export const isAwaited = (order: Order) => order.status === "emitida" || order.status === "parcial";
const isIssued = (order: Order) => order.status !== "borrador" && order.status !== "anulada";

/** What a document charges of its order's lines, first of what has arrived. Answers what they have no room for. */
function charge(lines: PurchaseOrderLine[], { product_uid, description, qty_milli }: BuyLineInput) {
  const charged = lines.filter(line =>
    line.product_uid ? line.product_uid === product_uid : line.description === description,
  );
  let left = qty_milli;
  for (const most of ["received_milli", "qty_milli"] as const)
    for (const line of charged) {
      const taken = Math.min(Math.max(line[most] - line.invoiced_milli, 0), left);
      line.invoiced_milli += taken;
      left -= taken;
    }
  return charged.length > 0 ? left : 0;
}

function orderLines(order: Order) {
  const lines = order.lines.map(line => ({ ...line, invoiced_milli: 0 }));
  for (const purchase of livePurchases())
    if (purchase.order_uid === order.uid) for (const line of purchase.lines) charge(lines, line);
  return lines;
}

function doubtedOrder({ order_uid, lines: charged }: Checked) {
  const order = byUid(buying.orders, order_uid);
  if (!order) return null;
  const lines = orderLines(order);
  if (lines.every(line => line.invoiced_milli >= line.qty_milli))
    return `la orden ${order.number} ya tiene registrado todo lo que pediste`;
  const beyond = charged
    .map(line => ({ ...line, qty_milli: charge(lines, line) }))
    .filter(line => line.qty_milli > 0)
    .map(line => `${formatQty(line.qty_milli)} de ${line.description}`);
  return (
    beyond.length > 0 &&
    `este documento cobra más de lo que faltaba registrar de la orden ${order.number}: ${beyond.join(", ")}`
  );
}

/** Without a number, or after its guide, a document could be one that is registered already. */
function doubtedTwin({ supplier_uid, doc_kind, doc_number, issue_date, totals, lines }: Checked) {
  const isItsGuide = (one: Purchase) => isGuide(one.doc_kind) && !isGuide(doc_kind);
  const bought = lines.map(line => line.product_uid).filter(uid => uid !== null);
  const isOfSameTotal = (one: Purchase) => totals.total_minor > 0 && one.totals.total_minor === totals.total_minor;
  const twin = livePurchases()
    .filter(
      one =>
        one.supplier_uid === supplier_uid &&
        (isItsGuide(one)
          ? one.issue_date <= issue_date &&
            one.issue_date >= addDays(issue_date, -60) &&
            (isOfSameTotal(one) || one.lines.some(line => line.product_uid && bought.includes(line.product_uid)))
          : isOfSameTotal(one) && one.issue_date === issue_date && !(one.doc_number && doc_number)),
    )
    .at(-1);
  if (!twin) return null;
  return isItsGuide(twin)
    ? `si es la factura de la guía de despacho ${joined(" ", twin.doc_number, `(${twin.number})`)}, ` +
        "regístrala desde esa guía"
    : `ya registraste ${twin.number} de este proveedor, con el mismo día y total`;
}

/** A figure too many or too few makes a cost ten times another one, and one copied with its VAT a fifth dearer. */
function doubtedCost({ product_uid, unit_cost_minor: cost, taxable }: PurchaseLine) {
  const product = byUid(stock.products, product_uid);
  if (!product || cost === 0) return null;
  const usual = pesosOf(product.cost_e4);
  const typed = `anotas ${product.name} a ${formatMoney(cost)}`;
  if (usual > 0 && (Math.floor(cost / 5) >= usual || Math.floor(usual / 5) >= cost))
    return `${typed}, y hasta ahora te costaba ${formatMoney(usual)}`;
  const last = purchaseOperations.price_history({ productUid: product.uid })[0]?.unit_price_minor ?? usual;
  const rate_ppm = vatRate();
  if (rate_ppm !== null && taxable && cost > last && netFromGross(cost, rate_ppm) === last)
    return (
      `${typed}, que son los ${formatMoney(last)} de antes más IVA: ` + "si ya lo trae, marca «Los costos incluyen IVA»"
    );
  const price = product.price_minor;
  return price > 0 && Math.floor(cost / 2) >= price && `${typed}, y lo vendes a ${formatMoney(price)} sin IVA`;
}

/** The stock is what the invoice says, and what came could be more. */
function doubtedGoods({ lines }: Checked, guide: Purchase | null) {
  const came = guide?.received_stock ? guide.lines.filter(line => goodOf(line.product_uid)) : [];
  return [...groupBy(came, line => line.product_uid)].map(([uid, same]) => {
    const [there, charged] = [same, lines.filter(line => line.product_uid === uid)].map(all =>
      sumOf(all, line => line.qty_milli),
    );
    const told = `con la guía entraron ${formatQty(there!)} de ${productOf(uid).name}`;
    return charged !== there && `${told}, y con esta factura quedan ${formatQty(charged!)}`;
  });
}

/** Another thing's name, typed over a product's, would add to the stock of that one. */
function doubtedName({ product_uid, description }: PurchaseLine) {
  const name = goodOf(product_uid)?.name;
  return (
    name !== undefined &&
    normalizeText(description) !== normalizeText(name) &&
    `«${description}» entra al stock de ${name}: si es otro producto, elígelo o créalo en su línea`
  );
}

/** Who copies costs that hold their VAT may take it off the lines to reach the document's total. */
const doubtedCredit = ({ doc_kind, totals: { tax_minor, total_minor } }: Checked) =>
  vatRate() !== null &&
  tax_minor === 0 &&
  total_minor > 0 &&
  normalizeText(doc_kind ?? "").includes("factura") &&
  siiTypeOf(doc_kind, { tax_minor: 1, exempt_minor: 0 }) === 33 &&
  "esta factura queda sin IVA, y pierdes su crédito fiscal: marca el IVA de sus líneas y, si sus costos ya lo traen, " +
    "«Los costos incluyen IVA». Si es exenta, elige «Factura exenta»";

/** What only the user can tell. */
function requireSure(document: Checked, guide: Purchase | null, receives: boolean) {
  const registered = doubtedOrder(document) || doubtedTwin(document);
  askAbout([
    registered,
    ...doubtedGoods(document, guide),
    ...(receives ? document.lines.map(doubtedName) : []),
    doubtedCredit(document),
    ...(can("costos.ver") ? document.lines.map(doubtedCost) : []),
  ]);
}

function askAbout(doubted: (string | false | null)[]) {
  const doubts = present(doubted).join("; además, ");
  if (doubts) refuse(`${doubts[0]!.toUpperCase()}${doubts.slice(1)}.`, "por_confirmar");
}

/** A supplier may charge another price than he was asked for. His order's goods cost that, also those already sold. */
function followCharged({ uid, lines }: Order) {
  const charged = livePurchases()
    .flatMap(purchase => (purchase.order_uid === uid ? purchase.lines : []))
    .map(line => ({ ...line, unit_cost_e4: boughtCost(line) }));
  for (const good of goods().filter(({ uid }) => lines.some(line => line.product_uid === uid))) {
    const ofGood = charged.filter(line => line.product_uid === good.uid);
    chargeFor(good, uid, () => (ofGood.length > 0 ? averageOf(ofGood) : undefined));
  }
}

/** What one unit costs the stock. Given with VAT, a price without it is seldom whole pesos. */
const boughtCost = (line: Pick<PurchaseLine, "qty_milli" | "unit_cost_minor" | "gross_cost_minor" | "net_minor">) =>
  line.gross_cost_minor === null ? line.unit_cost_minor * 10_000 : mulDiv(line.net_minor, 10_000_000, line.qty_milli);

const orderOf = (uid: string) => found(byUid(buying.orders, uid), "esa orden de compra");
const purchaseOf = (uid: string) => found(byUid(buying.purchases, uid), "ese documento de compra");

/** "Factura 4471", or our own number for one without. */
export const documentName = ({ doc_kind, doc_number, number }: Purchase) =>
  doc_number ? joined(" ", doc_kind, doc_number) : number;

export const orderRow = ({
  uid,
  number,
  supplier_uid,
  issue_date,
  expected_date,
  status,
  totals,
}: Order): PurchaseOrderSummary => ({
  uid,
  number,
  supplier_name: supplierOf(supplier_uid).name,
  issue_date,
  expected_date,
  status,
  total_minor: totals.total_minor,
});

const linked = ({ number, uid }: Purchase) => ({ number, uid, kind: "COM", label: "Documento de compra" });

function orderDetail(order: Order): PurchaseOrderDetail {
  const documents = livePurchases().filter(purchase => purchase.order_uid === order.uid);
  const purchases = documents.map(linked);
  return { ...order, ...orderRow(order), lines: namedLines({ lines: orderLines(order) }), purchases };
}

export function purchaseRow({
  uid,
  number,
  supplier_uid,
  doc_kind,
  doc_number,
  issue_date,
  due_date,
  status,
  totals,
}: Purchase): PurchaseSummary {
  const paid_minor = paidOf(uid, true);
  return {
    uid,
    number,
    supplier_name: supplierOf(supplier_uid).name,
    doc_kind,
    doc_number,
    issue_date,
    due_date,
    status,
    payment_state: paymentState(paid_minor, totals.total_minor),
    total_minor: totals.total_minor,
    paid_minor,
  };
}

const purchaseDetail = (purchase: Purchase): PurchaseDetail => ({
  ...purchase,
  ...purchaseRow(purchase),
  lines: namedLines(purchase),
  order_number: byUid(buying.orders, purchase.order_uid)?.number ?? null,
  payments: paymentsOf(purchase.uid, purchase.status === "anulada"),
  beyond: paidBeyond("pago", purchase.supplier_uid, paymentsOf(purchase.uid, purchase.status === "anulada")),
  replaced_by:
    purchase.status === "anulada"
      ? livePurchases()
          .filter(({ uid }) => corrected(purchase.uid).includes(uid))
          .map(linked)
      : [],
});

type Paid = Pick<DocPayment, "amount_minor" | "method" | "date"> & { account_uid?: string | null };

function pay(purchase: Purchase, { amount_minor, method, date, account_uid }: Paid, kept?: Kept) {
  const detail = `Pago ${documentName(purchase)} · ${supplierOf(purchase.supplier_uid).name}`;
  const link = `/compras/doc/${purchase.uid}` as const;
  return recordPayment(
    {
      kind: "pago",
      source_uid: purchase.uid,
      party_uid: purchase.supplier_uid,
      detail,
      link,
      amount_minor,
      method,
      date,
    },
    account_uid,
    kept,
  );
}

type Checked = ReturnType<typeof priceBuyLines> &
  Pick<Purchase, "supplier_uid" | "order_uid" | "doc_kind" | "doc_number" | "issue_date" | "due_date" | "notes">;

function checkPurchase(input: PurchaseInput, guide: Purchase | null) {
  const supplier = supplierOf(input.supplier_uid);
  const priced = priceBuyLines(input.lines, input.receive_stock, isBoleta(text(input.doc_kind)));
  const order = input.order_uid ? orderOf(input.order_uid) : null;
  if (order && order.supplier_uid !== supplier.uid) refuse("La orden de compra es de otro proveedor.", "orden");
  if (order && !isIssued(order)) refuse("La orden de compra no está emitida.", "orden");
  if (order && input.receive_stock) refuse("La mercadería de una orden de compra se recibe desde la orden.", "orden");
  const [doc_kind, doc_number] = [text(input.doc_kind), text(input.doc_number)];
  if (hidesVat(doc_kind, priced.totals.tax_minor))
    refuse("Un documento exento no lleva IVA: desmarca el IVA de sus líneas o elige «Factura».", "documento");
  const same = (one: Purchase) =>
    one.supplier_uid === supplier.uid &&
    one.doc_kind === doc_kind &&
    withoutZeros(one.doc_number ?? "") === withoutZeros(doc_number ?? "");
  if (doc_kind && doc_number && buying.purchases.some(same))
    refuse("Ya registraste ese documento de este proveedor.", "duplicado");
  const due_date = text(input.due_date) ?? addDays(input.issue_date, supplier.payment_terms_days);
  if (due_date < input.issue_date) refuse("El vencimiento no puede ser anterior al documento.", "vencimiento");
  const document = {
    ...priced,
    supplier_uid: supplier.uid,
    order_uid: order?.uid ?? null,
    doc_kind,
    doc_number,
    issue_date: input.issue_date,
    due_date,
    notes: text(input.notes),
  };
  if (!input.confirmed) requireSure(document, guide, input.receive_stock);
  return document;
}

/** Answers whether payments were voided with it. */
function annul(purchase: Purchase, reason: string, countHolds: boolean | null | undefined) {
  purchase.void_reason = reason;
  purchase.status = "anulada";
  purchase.doc_number &&= `${purchase.doc_number} (anulado ${purchase.number})`;
  tell(purchase, `Anulado: ${reason}`);
  if (takeBack({ type: "COM", uid: purchase.uid, number: purchase.number, date: clock.today }, countHolds))
    tell(purchase, "Mercadería retirada del stock");
  if (purchase.order_uid) followCharged(orderOf(purchase.order_uid));
  return voidPayments(purchase.uid);
}

/** An invoice takes the place of the guide with which its goods came, and they stay. */
function takeGuide({ replaces_uid, doc_kind, doc_number }: PurchaseInput) {
  const guide = replaces_uid ? purchaseOf(replaces_uid) : null;
  if (!guide || guide.status === "anulada") return null;
  if (!isGuide(guide.doc_kind)) refuse("Anula el documento antes de registrarlo de nuevo.", "estado");
  annul(guide, `Reemplazada por ${joined(" ", doc_kind ?? "su factura", doc_number)}`, true);
  return guide;
}

/** The voided one that this one corrects: the user said so, or it has the same document. */
function replacedBy(purchase: Purchase, uid: string | null | undefined) {
  const isSame = ({ number, supplier_uid, doc_kind, doc_number }: Purchase) =>
    supplier_uid === purchase.supplier_uid &&
    doc_kind === purchase.doc_kind &&
    doc_number === `${purchase.doc_number} (anulado ${number})`;
  const voided = buying.purchases.filter(one => one.status === "anulada");
  return byUid(voided, uid) ?? voided.filter(one => purchase.doc_kind && purchase.doc_number && isSame(one)).at(-1);
}

function receivePurchase(
  purchase: Purchase,
  replaced: Purchase | undefined,
  day: string,
  countHolds: boolean | null | undefined,
) {
  const mistaken = stock.movements.find(one => replaced && one.source_uid === replaced.uid);
  const place = mistaken && placeOf(mistaken);
  const arriving = purchase.lines.flatMap(line => {
    const product = goodOf(line.product_uid);
    const moving = { qty_milli: line.qty_milli, date: day, warehouse_uid: defaultWarehouse() };
    return product ? [{ line, product, moving, anew: movedAnew({ product, ...moving }, replaced, day) }] : [];
  });
  // What was counted since may have come after that, whatever day its document has.
  const unknown = arriving.filter(one => !one.anew).map(({ product, moving }) => ({ product, ...moving }));
  const date = (countedAsMoved(unknown, countHolds) ?? true) ? day : clock.today;
  const source = { type: "COM", uid: purchase.uid, number: nextNumber("REC"), place };
  for (const { line, product, anew } of arriving) {
    const moved = anew ? { date: anew.date, corrects: anew.place } : { date };
    moveStock(product, "entrada", line.qty_milli, { ...source, ...moved, told_e4: boughtCost(line) });
  }
  purchase.received_stock ||= arriving.length > 0;
  if (purchase.received_stock)
    tell(purchase, `Mercadería ingresada a bodega (${source.number}): stock y costo promedio actualizados`);
}

const foundOrders = (query: string | null | undefined) =>
  newestFirst(buying.orders)
    .map(orderRow)
    .filter(row => finds(query, row.number, row.supplier_name));

const VIEWS: Record<string, (row: PurchaseSummary) => boolean> = {
  por_pagar: row => row.status === "registrada" && row.payment_state !== "pagada",
  anuladas: row => row.status === "anulada",
};

const foundPurchases = ({ query, view }: PurchaseFilterInput) =>
  newestFirst(buying.purchases)
    .map(purchaseRow)
    .filter(
      row =>
        (VIEWS[view ?? ""] ?? (row => !!query?.trim() || row.status === "registrada"))(row) &&
        finds(query, row.number, row.supplier_name, row.doc_number),
    );

export const purchaseOperations = {
  list_purchase_orders: ({ query, stretch }) => stretchOf(foundOrders(query), stretch),
  count_purchase_orders: ({ query }) => foundOrders(query).length,
  purchase_order: ({ uid }) => orderDetail(orderOf(uid)),
  save_purchase_order: change(saved("oc"), ({ input, uid }) => {
    const supplier_uid = supplierOf(input.supplier_uid).uid;
    const { lines, totals } = priceBuyLines(input.lines, true);
    if (!input.confirmed) askAbout(lines.map(doubtedName));
    const fields = {
      supplier_uid,
      issue_date: input.issue_date,
      expected_date: text(input.expected_date),
      lines: lines.map(line => ({ ...line, received_milli: 0 })),
      totals,
      notes: text(input.notes),
    };
    if (fields.expected_date && fields.expected_date < fields.issue_date)
      refuse("La fecha de llegada no puede ser anterior a la orden.");
    if (uid) {
      const order = orderOf(uid);
      if (order.status !== "borrador")
        refuse("Una orden emitida no se modifica: anúlala con motivo y crea otra.", "bloqueada");
      tell(order, "Borrador modificado");
      return orderDetail(Object.assign(order, fields));
    }
    const order: Order = {
      ...fields,
      uid: newUid("oc"),
      number: nextNumber("OC"),
      status: "borrador",
      void_reason: null,
      receipts: [],
      timeline: [],
    };
    buying.orders.push(order);
    tell(order, `Orden ${order.number} creada como borrador`);
    return orderDetail(order);
  }),
  issue_purchase_order: change("oc.emitir", ({ uid }) => {
    const order = orderOf(uid);
    if (order.status !== "borrador") refuse("Solo se emite una orden en borrador.", "estado");
    order.status = "emitida";
    tell(order, "Emitida: pendiente de recepción");
    return orderDetail(order);
  }),
  void_purchase_order: change("oc.anular", ({ uid, reason }) => {
    const order = Object.assign(orderOf(uid), { void_reason: voidReason(reason) });
    if (order.status !== "borrador" && order.status !== "emitida")
      refuse(
        "Una orden con mercadería recibida no se anula: registra el documento de compra de lo recibido.",
        "estado",
      );
    order.status = "anulada";
    tell(order, `Anulada: ${order.void_reason}`);
    return orderDetail(order);
  }),
  receive_purchase_order: change("oc.recibir", ({ uid, lines, date }) => {
    const order = orderOf(uid);
    if (order.status === "borrador") refuse("Emite la orden antes de recibir mercadería.", "estado");
    if (!isAwaited(order)) refuse("Esta orden ya fue recibida completa o está anulada.", "estado");
    if (lines.length > 0 && lines.every(line => line.qty_milli === 0))
      refuse("Indica qué cantidades llegaron.", "cantidades");
    const number = nextNumber("REC");
    for (const line of order.lines) {
      const pending = line.qty_milli - line.received_milli;
      const arrived =
        lines.length > 0 ? sumOf(lines, one => (one.line_no === line.line_no ? one.qty_milli : 0)) : pending;
      if (arrived < 0 || arrived > pending)
        refuse(`Línea ${line.line_no}: puedes recibir hasta lo pendiente de la orden.`, "cantidades");
      line.received_milli += arrived;
      const good = goodOf(line.product_uid);
      if (good && arrived > 0)
        moveStock(good, "entrada", arrived, { type: "OC", uid, number, date, told_e4: boughtCost(line) });
    }
    followCharged(order);
    const complete = order.lines.every(line => line.received_milli === line.qty_milli);
    order.status = complete ? "recibida" : "parcial";
    order.receipts.push({ number, date });
    tell(
      order,
      `${complete ? "Recibida completa" : "Recepción parcial"} (${number}): stock y costo promedio actualizados`,
    );
    return orderDetail(order);
  }),

  list_purchases: ({ filter, stretch }) => stretchOf(foundPurchases(filter), stretch),
  purchase_sums({ filter }) {
    const found = foundPurchases(filter);
    const valid = found.filter(one => one.status === "registrada");
    return { count: found.length, owed_minor: sumOf(valid, one => one.total_minor - one.paid_minor) };
  },
  purchase: ({ uid }) => purchaseDetail(purchaseOf(uid)),
  voided_alike: ({ supplierUid, date, totalMinor, productUids, docNumber }) => {
    const hadNumber = ({ number, doc_number }: Purchase) =>
      !!text(docNumber) && doc_number === `${text(docNumber)} (anulado ${number})`;
    const found = newestFirst(buying.purchases).filter(
      one =>
        one.status === "anulada" &&
        one.supplier_uid === supplierUid &&
        (hadNumber(one) ||
          (one.issue_date === date &&
            (one.totals.total_minor === totalMinor ||
              one.lines.some(line => productUids.includes(line.product_uid ?? ""))))) &&
        !isCorrected(one.uid),
    );
    return [...found.filter(hadNumber), ...found.filter(one => !hadNumber(one))].map(purchaseRow);
  },
  register_purchase: change("compra.registrar", ({ input: given }) => {
    const guide = takeGuide(given);
    const input = { ...given, receive_stock: given.receive_stock || !!guide?.received_stock };
    const purchase: Purchase = {
      ...checkPurchase(input, guide),
      uid: newUid("com"),
      number: nextNumber("COM"),
      status: "registrada",
      received_stock: false,
      void_reason: null,
      timeline: [],
    };
    buying.purchases.push(purchase);
    tell(purchase, joined(" ", "Registrado", purchase.doc_kind, purchase.doc_number && `Nº ${purchase.doc_number}`));
    const order = byUid(buying.orders, purchase.order_uid);
    if (order) {
      tell(purchase, `Asociado a la orden ${order.number}`);
      tell(order, `Documento de compra ${purchase.number} registrado`);
      followCharged(order);
    }
    const replaced = replacedBy(purchase, input.replaces_uid);
    if (replaced) {
      takePlace(purchase.uid, replaced.uid);
      tell(purchase, `Toma el lugar de ${replaced.number}`);
    }
    if (input.receive_stock) receivePurchase(purchase, replaced, (guide ?? purchase).issue_date, input.count_holds);
    const { total_minor } = purchase.totals;
    const kept = (replaced && input.keeps_minor) || 0;
    if (replaced && kept > 0) {
      if (total_minor === 0) refuse("Un documento de $0 no conserva lo que habías pagado.", "pagos");
      const before = paymentsOf(replaced.uid, true);
      const payments = guide ? before : followDay(before, replaced.issue_date, purchase.issue_date);
      const settled = settledBy(kept, paidBeyond("pago", purchase.supplier_uid, payments), total_minor);
      keepPayments(payments, kept, settled, (payment, how) => pay(purchase, payment, how));
      tell(purchase, `Conserva lo que ya habías pagado: ${formatMoney(kept)}`);
    } else if (total_minor > 0 && input.paid_method) {
      const { number, method } = pay(purchase, {
        amount_minor: total_minor,
        method: input.paid_method,
        date: text(input.paid_on) ?? purchase.issue_date,
        account_uid: input.paid_account_uid,
      });
      tell(purchase, `Pagado al contado (${method}) · ${number}`);
    } else if (total_minor > 0) tell(purchase, `Queda en Dinero que debes (vence ${purchase.due_date})`);
    return purchaseDetail(purchase);
  }),
  pay_purchase: change("compra.pagar", ({ uid, amountMinor, method, date, accountUid }) => {
    const purchase = purchaseOf(uid);
    if (purchase.status !== "registrada") refuse("Solo se pagan documentos registrados.", "estado");
    const pending = purchase.totals.total_minor - paidOf(uid);
    checkPayment(amountMinor, pending);
    const { number } = pay(purchase, { amount_minor: amountMinor, method, date, account_uid: accountUid });
    tell(purchase, `${amountMinor === pending ? "Pago final" : "Abono"} al proveedor (${method}) · ${number}`);
    return purchaseDetail(purchase);
  }),
  void_purchase_payment: change("pago.anular", ({ uid, number, reason }) => {
    const purchase = purchaseOf(uid);
    tell(purchase, voidPayment(uid, number, reason));
    return purchaseDetail(purchase);
  }),
  void_purchase: change("compra.anular", ({ uid, reason, countHolds }) => {
    const [purchase, why] = [purchaseOf(uid), voidReason(reason)];
    if (purchase.status === "anulada") refuse("El documento ya está anulado.", "estado");
    if (annul(purchase, why, countHolds)) tell(purchase, "Pagos anulados: si pagaste, pide la devolución al proveedor");
    return purchaseDetail(purchase);
  }),
  price_history({ productUid }) {
    const prices = newestFirst([...buying.orders.filter(isIssued), ...livePurchases()]).flatMap(
      ({ supplier_uid, issue_date, number, lines, ...document }) =>
        lines
          .filter(line => line.product_uid === productUid)
          .map(({ unit_cost_minor, qty_milli }) => ({
            supplier_uid,
            supplier_name: supplierOf(supplier_uid).name,
            date: issue_date,
            document: number,
            doc_kind: "doc_kind" in document ? document.doc_kind : null,
            unit_price_minor: unit_cost_minor,
            qty_milli,
          })),
    );
    return prices.slice(0, 20);
  },
} satisfies Operations;
