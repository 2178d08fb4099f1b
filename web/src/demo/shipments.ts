import { ALL_STATUSES, SHIPMENT_STATUSES } from "../areas/shipments/shipment";
import type { Shipment, ShipmentFilterInput, ShipmentInput } from "../base/api";
import { customers } from "./customers";
import { byUid, change, finds, found, type Operations, refuse, stretchOf, tell, texts } from "./operation";
import { saleOf, selling } from "./sales";
import { clock, newUid, nextNumber, now, part } from "./state";

type Kept = Omit<Shipment, "sale_number" | "sale_voided" | "customer_name">;

const shipments = part(() => ({ all: [] as Kept[] }));

const TEXTS = [
  "sale_uid",
  "customer_uid",
  "notes",
  "carrier",
  "tracking",
  "first_name",
  "last_name",
  "phone",
  "address",
  "commune",
  "city",
  "region",
  "shipped_on",
  "delivered_on",
] as const;

function view(shipment: Kept): Shipment {
  const sale = byUid(selling.sales, shipment.sale_uid);
  return {
    ...shipment,
    sale_number: sale?.number ?? null,
    sale_voided: sale?.commercial_state === "anulada",
    customer_name: byUid(customers.all, shipment.customer_uid)?.name ?? null,
  };
}

function checked(input: ShipmentInput) {
  const status =
    ALL_STATUSES.find(one => one === (input.status || "no_despachado")) ?? refuse("Estado del envío no válido.");
  const fields = { ...texts(input, TEXTS), status };
  const sale = fields.sale_uid ? saleOf(fields.sale_uid) : null;
  fields.customer_uid ??= sale?.customer_uid ?? null;
  if (status !== "no_despachado") fields.shipped_on ??= clock.today;
  if (status === "entregado") fields.delivered_on ??= clock.today;
  else if (status !== "no_entregado") fields.delivered_on = null;
  if (fields.delivered_on && fields.shipped_on && fields.delivered_on < fields.shipped_on)
    refuse("La fecha de recepción no puede ser anterior al envío.");
  return fields;
}

function news(before: Kept | null, { number, status }: Kept) {
  const { label } = SHIPMENT_STATUSES[status];
  if (!before) return `${number} creado · ${label}`;
  return before.status === status
    ? `${number} actualizado`
    : `${number}: ${SHIPMENT_STATUSES[before.status].label} → ${label}`;
}

const shipmentOf = (uid: string) => found(byUid(shipments.all, uid), "ese envío");

const foundShipments = (filter: ShipmentFilterInput | null | undefined) =>
  shipments.all
    .map(view)
    .filter(
      ({ status, number, tracking, carrier, first_name, last_name, customer_name, commune, sale_number }) =>
        (!filter?.status || status === filter.status) &&
        finds(filter?.query, number, tracking, carrier, first_name, last_name, customer_name, commune, sale_number),
    )
    .reverse();

export const shipmentOperations = {
  shipments: ({ saleUid, filter, stretch }) =>
    stretchOf(
      foundShipments(filter).filter(one => !saleUid || one.sale_uid === saleUid),
      stretch,
    ),
  count_shipments: ({ filter }) => foundShipments(filter).length,
  shipment: ({ uid }) => view(shipmentOf(uid)),
  save_shipment: change("envio.guardar", ({ uid, input }) => {
    const before = uid ? shipmentOf(uid) : null;
    const shipment: Kept = before
      ? { ...before, ...checked(input), updated_at: now() }
      : { ...checked(input), uid: newUid("env"), number: nextNumber("ENV"), created_at: now(), updated_at: null };
    if (shipment.sale_uid) tell(saleOf(shipment.sale_uid), news(before, shipment));
    if (before) Object.assign(before, shipment);
    else shipments.all.push(shipment);
    return view(shipment);
  }),
} satisfies Operations;
