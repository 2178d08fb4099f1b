import type { ShipmentStatus } from "../../base/api";
import { Badge } from "../../ui";
import { SHIPMENT_STATUSES } from "./shipment";

export function ShipmentStatusBadge({ status }: { status: ShipmentStatus }) {
  const { label, tone, icon } = SHIPMENT_STATUSES[status];
  return (
    <Badge tone={tone} icon={icon}>
      {label}
    </Badge>
  );
}
