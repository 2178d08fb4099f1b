import { PackageOpen, Plus } from "lucide-react";
import { formatDate, joined } from "../../base";
import type { Shipment, ShipmentStatus } from "../../base/api";
import { call } from "../../core/backend";
import { useQuery } from "../../core/router";
import { useSession } from "../../core/session";
import {
  Button,
  type Columns,
  EmptyState,
  ListPage,
  Loaded,
  SearchList,
  StatTile,
  TwoLines,
  useFilter,
  useLoad,
} from "../../ui";
import { ShipmentStatusBadge } from "./badge";
import { ShipmentEditor } from "./editor";
import { ALL_STATUSES, SHIPMENT_STATUSES } from "./shipment";

const recipient = (shipment: Shipment) =>
  joined(" ", shipment.first_name, shipment.last_name) || shipment.customer_name || "—";
const searched = (s: Shipment) =>
  joined(" ", s.number, s.tracking, s.carrier, s.first_name, s.last_name, s.customer_name, s.commune, s.sale_number);

const COLUMNS: Columns<Shipment> = [
  {
    key: "number",
    header: "Envío",
    width: "7.75rem",
    render: s => <TwoLines main={<span className="mono">{s.number}</span>} sub={s.sale_number} />,
  },
  {
    key: "recipient",
    header: "Destinatario",
    width: "minmax(8.5rem, 2fr)",
    render: s => <TwoLines main={recipient(s)} sub={joined(", ", s.address, s.commune) || s.phone} />,
  },
  {
    key: "carrier",
    header: "Agencia y seguimiento",
    width: "minmax(11rem, 1fr)",
    render: s => <TwoLines main={s.carrier ?? "—"} sub={s.tracking ?? "Sin número"} />,
  },
  { key: "shipped", header: "Enviado", width: "7rem", render: s => formatDate(s.shipped_on) },
  { key: "delivered", header: "Recibido", width: "7rem", render: s => formatDate(s.delivered_on) },
  { key: "status", header: "Estado", width: "13.5rem", render: s => <ShipmentStatusBadge status={s.status} /> },
];

export default function ShipmentsPage() {
  const shipments = useLoad(() => call("shipments", { saleUid: null }), []);
  return <Loaded from={shipments}>{all => <ShipmentList all={all} reload={shipments.reload} />}</Loaded>;
}

function ShipmentList({ all, reload }: { all: Shipment[]; reload(): void }) {
  const { can } = useSession();
  const [query, setQuery] = useQuery();
  const search = useFilter(all, searched);
  const open = all.find(shipment => shipment.uid === query.ver);
  const count = (status: ShipmentStatus) => all.filter(shipment => shipment.status === status).length;
  const close = () => setQuery({ ver: null, nuevo: null });

  return (
    <ListPage<"" | ShipmentStatus>
      title="Envíos"
      subtitle="A quién le enviaste, por qué agencia, con qué número de seguimiento y en qué va cada despacho."
      actions={
        can("ventas.crear") && (
          <Button icon={Plus} onClick={() => setQuery({ nuevo: "1" })}>
            Nuevo envío
          </Button>
        )
      }
      param="estado"
      tabs={[
        { value: "", label: "Todos", count: all.length },
        ...ALL_STATUSES.map(value => ({ value, label: SHIPMENT_STATUSES[value].label })),
      ]}
    >
      {chosen => (
        <>
          <div className="tiles shipment-tiles">
            {ALL_STATUSES.map(status => {
              const { label, tone, icon } = SHIPMENT_STATUSES[status];
              const active = status === chosen;
              return (
                <StatTile
                  key={status}
                  label={label}
                  icon={icon}
                  value={count(status)}
                  tone={count(status) ? tone : undefined}
                  active={active}
                  onClick={() => setQuery({ estado: active ? null : status })}
                />
              );
            })}
          </div>
          <SearchList
            search={search}
            searchLabel="Buscar envíos"
            placeholder="Número, seguimiento, agencia, nombre o comuna"
            where={shipment => !chosen || shipment.status === chosen}
            label="Envíos"
            columns={COLUMNS}
            rowKey={shipment => shipment.uid}
            onOpen={shipment => setQuery({ ver: shipment.uid })}
            empty={
              <EmptyState
                icon={PackageOpen}
                title={all.length ? "Sin envíos en esta vista" : "Aún no registras envíos"}
                text="Crea uno aquí o desde una venta con «Crear envío»."
              />
            }
          />
          {(open || (query.nuevo && can("ventas.crear"))) && (
            <ShipmentEditor
              key={open?.uid}
              shipment={open}
              onClose={close}
              onSaved={() => {
                reload();
                close();
              }}
            />
          )}
        </>
      )}
    </ListPage>
  );
}
