import { CircleAlert, CircleCheck, type LucideIcon, Package, Truck } from "lucide-react";
import type { CustomerCard, ShipmentInput, ShipmentStatus } from "../../base/api";

export const SHIPMENT_STATUSES: Record<
  ShipmentStatus,
  { label: string; tone: "danger" | "warning" | "success"; icon: LucideIcon }
> = {
  no_despachado: { label: "No despachado", tone: "danger", icon: Package },
  en_camino: { label: "En camino", tone: "warning", icon: Truck },
  entregado: { label: "Entregado", tone: "success", icon: CircleCheck },
  no_entregado: { label: "No entregado (problemas)", tone: "danger", icon: CircleAlert },
};
export const ALL_STATUSES = Object.keys(SHIPMENT_STATUSES) as ShipmentStatus[];

export const CARRIERS = [
  "Chilexpress",
  "Starken",
  "Blue Express",
  "CorreosChile",
  "Pullman Cargo",
  "Tur Bus Cargo",
  "Varmontt",
  "Despacho propio",
  "Retiro en tienda",
];

/** What a new shipment starts with. */
export type ShipmentPreset = ShipmentInput & { sale_number?: string };

type Recipient = Pick<
  CustomerCard,
  "kind" | "name" | "contact_name" | "phone" | "address" | "commune" | "city" | "region"
>;

/** To the person, or to the company's contact. */
export function shipmentPresetFromCustomer(customer: Recipient | null): ShipmentPreset {
  if (!customer) return {};
  const { phone, address, commune, city, region } = customer;
  const person = customer.contact_name || (customer.kind === "persona" ? customer.name : "");
  const [first, ...rest] = person.split(" ").filter(Boolean);
  const last = rest.join(" ") || (customer.kind === "empresa" ? customer.name : null);
  return { first_name: first ?? null, last_name: last, phone, address, commune, city, region };
}
