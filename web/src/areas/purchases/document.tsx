import { useState } from "react";
import { formatDate, formatMoney, formatQty } from "../../base";
import type { PurchaseDetail, PurchaseLine } from "../../base/api";
import { call } from "../../core/backend";
import { useSession } from "../../core/session";
import {
  Badge,
  Button,
  Card,
  type Column,
  History,
  Loaded,
  Notice,
  RecordPage,
  Remarks,
  Table,
  Totals,
  useLoad,
} from "../../ui";
import { ReasonToVoid } from "../business/reason-to-void";
import { AttachmentsPanel } from "../documents/attach";
import { DocumentChain } from "../documents/chain";
import { PaymentsMade } from "../money/amounts";
import { type Payment, PaymentDialog } from "../money/payment-dialog";
import { balanceOf, documentTitle, PurchaseDocBadge } from "./badges";
import { totalItems } from "./lines";

export default function PurchasePage({ uid }: { uid: string }) {
  const purchase = useLoad(() => call("purchase", { uid }), [uid]);
  return <Loaded from={purchase}>{data => <Purchase purchase={data} onChange={purchase.set} />}</Loaded>;
}

const columns = (withVat: boolean): Column<PurchaseLine>[] => [
  {
    key: "description",
    header: "Descripción",
    render: line => (
      <>
        {line.description}
        {withVat && !line.taxable && <span className="muted"> (exento)</span>}
      </>
    ),
  },
  { key: "qty", header: "Cantidad", align: "right", render: line => formatQty(line.qty_milli) },
  { key: "cost", header: "Costo unit.", align: "right", render: line => formatMoney(line.unit_cost_minor) },
  { key: "total", header: "Total", align: "right", render: line => formatMoney(line.net_minor) },
];

interface PurchaseProps {
  purchase: PurchaseDetail;
  onChange(purchase: PurchaseDetail): void;
}

function Purchase({ purchase, onChange }: PurchaseProps) {
  const { can } = useSession();
  const [dialog, setDialog] = useState<"pay" | "void" | null>(null);
  const { uid, number, order_uid, order_number } = purchase;
  const voided = purchase.status === "anulada";
  const balance = balanceOf(purchase);
  const title = documentTitle(purchase);
  const close = () => setDialog(null);

  async function pay(payment: Payment) {
    const paid = await call("pay_purchase", { uid, ...payment });
    onChange(paid);
    return paid.payment_state === "pagada" ? "Documento pagado completo." : "Abono registrado.";
  }
  return (
    <>
      <RecordPage
        back={{ label: "Comprar", to: "/compras?tab=documentos" }}
        title={title}
        badges={
          <>
            <PurchaseDocBadge document={purchase} />
            {purchase.received_stock && <Badge tone="info">Ingresó a bodega</Badge>}
          </>
        }
        subtitle={`${purchase.supplier_name} · ${formatDate(purchase.issue_date)} · registro ${number}`}
        actions={
          <>
            {!voided && can("compras.crear") && (
              <Button variant="ghost" onClick={() => setDialog("void")}>
                Anular
              </Button>
            )}
            {balance > 0 && can("dinero.registrar") && <Button onClick={() => setDialog("pay")}>Registrar pago</Button>}
          </>
        }
        notices={
          voided && (
            <Notice tone="warning" title="Documento anulado">
              {purchase.void_reason}
            </Notice>
          )
        }
        side={
          <>
            <Card title="Totales">
              <Totals items={totalItems(purchase.totals)} />
            </Card>
            <PaymentCard purchase={purchase} balance={balance} />
          </>
        }
      >
        {order_uid && order_number && (
          <DocumentChain
            entries={[
              { number: order_number, kind: "OC", uid: order_uid, label: "Orden de compra" },
              { number, kind: "COM", uid, label: title },
            ]}
            current={number}
          />
        )}
        <Card flush title="Detalle">
          <Table columns={columns(purchase.totals.tax_minor > 0)} rows={purchase.lines} rowKey={line => line.line_no} />
        </Card>
        <AttachmentsPanel entity="compra" uid={uid} />
        <Remarks text={purchase.notes} />
        <History entries={purchase.timeline} />
      </RecordPage>
      {dialog === "pay" && (
        <PaymentDialog title={`Pagar a ${purchase.supplier_name}`} due={balance} onPay={pay} onClose={close} />
      )}
      {dialog === "void" && <VoidPurchaseDialog purchase={purchase} onChange={onChange} onClose={close} />}
    </>
  );
}

const PaymentCard = ({
  purchase: { due_date, paid_minor, payments },
  balance,
}: {
  purchase: PurchaseDetail;
  balance: number;
}) => (
  <Card title="Pago">
    <Totals
      items={[
        { label: "Vence", value: formatDate(due_date) },
        { label: "Pagado", value: formatMoney(paid_minor) },
        { label: "Saldo", value: formatMoney(balance), tone: balance > 0 ? "warning" : "success" },
      ]}
    />
    <PaymentsMade payments={payments} />
  </Card>
);

function VoidPurchaseDialog({ purchase, onChange, onClose }: PurchaseProps & { onClose(): void }) {
  const annul = async (reason: string) => {
    onChange(await call("void_purchase", { uid: purchase.uid, reason }));
    onClose();
  };
  return (
    <ReasonToVoid
      booked={[purchase.issue_date, ...purchase.payments.map(payment => payment.date)]}
      taxed={[purchase.issue_date]}
      title={`Anular ${purchase.number}`}
      action="Anular documento"
      busyAction="Anulando…"
      placeholder="Ej. monto mal digitado"
      onSave={annul}
      onClose={onClose}
    >
      Se anulan la deuda y los pagos registrados
      {purchase.received_stock && ", y la mercadería que ingresó con este documento sale del stock"}. Nada se borra.
      Después puedes volver a registrar el documento corregido.
      {purchase.received_stock &&
        " Si el costo estaba mal y ya vendiste de esta mercadería, anula antes esas ventas; " +
          "al final anótalas de nuevo, con su fecha y su documento."}
    </ReasonToVoid>
  );
}
