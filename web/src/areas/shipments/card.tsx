import { Truck } from "lucide-react";
import { useState } from "react";
import { joined } from "../../base";
import type { SaleDetail } from "../../base/api";
import { call } from "../../core/backend";
import { navigate } from "../../core/router";
import { useSession } from "../../core/session";
import { Button, Card, Row, useAction, useLoad } from "../../ui";
import { ShipmentStatusBadge } from "./badge";
import { ShipmentEditor } from "./editor";
import { type ShipmentPreset, shipmentPresetFromCustomer } from "./shipment";

/** How a sale travels to its customer. */
export function ShipmentsCard({ sale, onDone }: { sale: SaleDetail; onDone(): void }) {
  const { can } = useSession();
  const shipments = useLoad(() => call("shipments", { saleUid: sale.uid }), [sale.uid]);
  const [preset, setPreset] = useState<ShipmentPreset | null>(null);
  const create = useAction(async () => {
    const customer = sale.customer_uid ? await call("customer", { uid: sale.customer_uid }).catch(() => null) : null;
    setPreset({ ...shipmentPresetFromCustomer(customer), sale_uid: sale.uid, sale_number: sale.number });
  });
  const all = shipments.data ?? [];
  return (
    <Card
      flush
      title="Envíos"
      subtitle="Agencia, seguimiento y estado del despacho al cliente."
      actions={
        can("ventas.crear") && (
          <Button size="sm" variant="secondary" icon={Truck} disabled={create.busy} onClick={create.run}>
            Crear envío
          </Button>
        )
      }
    >
      {all.map(shipment => (
        <Row key={shipment.uid} onClick={() => navigate(`/envios?ver=${shipment.uid}`)}>
          <span className="mono">{shipment.number}</span>
          <span className="grow muted">
            {joined(" · ", shipment.carrier, shipment.tracking && `N.º ${shipment.tracking}`) || "Sin agencia"}
          </span>
          <ShipmentStatusBadge status={shipment.status} />
        </Row>
      ))}
      {!all.length && (
        <Row>
          <span className="muted">Sin envíos registrados.</span>
        </Row>
      )}
      {preset && (
        <ShipmentEditor
          preset={preset}
          onClose={() => setPreset(null)}
          onSaved={() => {
            setPreset(null);
            shipments.reload();
            onDone();
          }}
        />
      )}
    </Card>
  );
}
