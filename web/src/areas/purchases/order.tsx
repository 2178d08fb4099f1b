import { PackageCheck, Pencil, ReceiptText } from "lucide-react";
import { useState } from "react";
import { formatDate, formatMoney, formatQty, joined, sumOf, unitsText } from "../../base";
import type { PurchaseOrderDetail, PurchaseOrderLine } from "../../base/api";
import { call } from "../../core/backend";
import { navigate } from "../../core/router";
import { useSession } from "../../core/session";
import {
  Button,
  Card,
  type Column,
  classes,
  History,
  Loaded,
  Notice,
  PrintButton,
  ReasonDialog,
  RecordPage,
  Remarks,
  Row,
  Table,
  Totals,
  useAction,
  useLoad,
} from "../../ui";
import { AttachmentsPanel } from "../documents/attach";
import { DocumentChain } from "../documents/chain";
import { OrderStatusBadge } from "./badges";
import { totalItems } from "./lines";
import { PurchaseOrderPrint } from "./order-print";
import { ReceiveOrderDialog } from "./receive-dialog";

export default function OrderPage({ uid }: { uid: string }) {
  const order = useLoad(() => call("purchase_order", { uid }), [uid]);
  return <Loaded from={order}>{data => <Order order={data} onChange={order.set} />}</Loaded>;
}

const receivedTone = ({ received_milli, qty_milli }: PurchaseOrderLine) =>
  received_milli >= qty_milli ? "text-success" : received_milli > 0 ? "text-warning" : "muted";

const COLUMNS: Column<PurchaseOrderLine>[] = [
  { key: "description", header: "Descripción", render: line => line.description },
  { key: "ordered", header: "Pedido", align: "right", render: line => formatQty(line.qty_milli) },
  {
    key: "received",
    header: "Recibido",
    align: "right",
    render: line => <span className={classes(receivedTone(line))}>{formatQty(line.received_milli)}</span>,
  },
  { key: "cost", header: "Costo unit.", align: "right", render: line => formatMoney(line.unit_cost_minor) },
  { key: "total", header: "Total", align: "right", render: line => formatMoney(line.net_minor) },
];

interface OrderProps {
  order: PurchaseOrderDetail;
  onChange(order: PurchaseOrderDetail): void;
}

type Dialog = "receive" | "void";

const isArriving = ({ status }: PurchaseOrderDetail) => status === "emitida" || status === "parcial";

function Actions({ order, onChange, open }: OrderProps & { open(dialog: Dialog): void }) {
  const { can } = useSession();

  const issue = useAction(async () => onChange(await call("issue_purchase_order", { uid: order.uid })), {
    done: "Orden emitida.",
    errorAsToast: true,
  });
  const { status } = order;
  const draft = status === "borrador";
  const voided = status === "anulada";
  const arriving = isArriving(order);
  const buys = can("compras.crear");

  return (
    <>
      {buys && (draft || status === "emitida") && (
        <Button variant="ghost" onClick={() => open("void")}>
          Anular
        </Button>
      )}
      {!voided && (
        <PrintButton name={order.number} paper={business => <PurchaseOrderPrint order={order} business={business} />} />
      )}
      {buys && draft && (
        <Button variant="secondary" icon={Pencil} onClick={() => navigate(`/compras/oc/${order.uid}/editar`)}>
          Editar
        </Button>
      )}
      {buys && !draft && !voided && (
        <Button
          variant={arriving || order.purchases.length > 0 ? "secondary" : "primary"}
          icon={ReceiptText}
          onClick={() => navigate(`/compras/doc/nueva?oc=${order.uid}`)}
        >
          Registrar factura
        </Button>
      )}
      {buys && draft && (
        <Button disabled={issue.busy} onClick={() => issue.run()}>
          Emitir
        </Button>
      )}
      {arriving && can("compras.recibir") && (
        <Button icon={PackageCheck} onClick={() => open("receive")}>
          Recibir mercadería
        </Button>
      )}
    </>
  );
}

function Order({ order, onChange }: OrderProps) {
  const [dialog, setDialog] = useState<Dialog | null>(null);
  const { status, receipts } = order;
  const pending = sumOf(order.lines, line => Math.max(0, line.qty_milli - line.received_milli));
  const close = () => setDialog(null);
  return (
    <>
      <RecordPage
        back={{ label: "Comprar", to: "/compras" }}
        title={order.number}
        badges={<OrderStatusBadge status={status} />}
        subtitle={joined(
          " · ",
          order.supplier_name,
          formatDate(order.issue_date),
          order.expected_date && `llegada estimada ${formatDate(order.expected_date)}`,
        )}
        actions={<Actions order={order} onChange={onChange} open={setDialog} />}
        notices={
          status === "anulada" && (
            <Notice tone="warning" title="Orden anulada">
              {order.void_reason}
            </Notice>
          )
        }
        side={
          <>
            <Card title="Totales">
              <Totals items={totalItems(order.totals)} />
              {isArriving(order) && (
                <p className="small muted purchase-below">Pendiente por recibir: {unitsText(pending)}.</p>
              )}
            </Card>
            {receipts.length > 0 && (
              <Card flush title="Recepciones">
                {receipts.map(({ number, date }) => (
                  <Row key={number}>
                    <span className="mono">{number}</span>
                    <span className="muted push">{formatDate(date)}</span>
                  </Row>
                ))}
              </Card>
            )}
          </>
        }
      >
        {order.purchases.length > 0 && (
          <DocumentChain
            entries={[
              { number: order.number, kind: "OC", uid: order.uid, label: "Orden de compra" },
              ...order.purchases,
            ]}
            current={order.number}
          />
        )}
        <Card flush title="Productos">
          <Table columns={COLUMNS} rows={order.lines} rowKey={line => line.line_no} />
        </Card>
        <Remarks text={order.notes} />
        <AttachmentsPanel entity="orden_compra" uid={order.uid} />
        <History entries={order.timeline} />
      </RecordPage>
      {dialog === "receive" && <ReceiveOrderDialog order={order} onChange={onChange} onClose={close} />}
      {dialog === "void" && <VoidOrderDialog order={order} onChange={onChange} onClose={close} />}
    </>
  );
}

function VoidOrderDialog({ order, onChange, onClose }: OrderProps & { onClose(): void }) {
  const annul = async (reason: string) => {
    onChange(await call("void_purchase_order", { uid: order.uid, reason }));
    onClose();
  };
  return (
    <ReasonDialog
      title={`Anular ${order.number}`}
      action="Anular orden"
      busyAction="Anulando…"
      placeholder="Ej. el proveedor no tiene stock"
      onSave={annul}
      onClose={onClose}
    >
      La orden queda anulada con su motivo en el historial. No se borra.
    </ReasonDialog>
  );
}
