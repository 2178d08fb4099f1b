import { useState } from "react";
import { formatDate, formatMoney, formatQty } from "../../base";
import type { PurchaseDetail, PurchaseLine } from "../../base/api";
import { call } from "../../core/backend";
import { navigate } from "../../core/router";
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
import { Description } from "../catalog/document-lines";
import { AttachmentsPanel } from "../documents/attach";
import { DocumentChain } from "../documents/chain";
import { costHeader, givesCredit, isBoleta, isGuide } from "../documents/kinds";
import { VoidedNotice } from "../documents/voided";
import { useCounted } from "../inventory/counted";
import { PaidBeyond, paidFor } from "../money/kept-payments";
import { type Payment, PaymentDialog } from "../money/payment-dialog";
import { PaymentsMade } from "../money/payments-made";
import { balanceOf, documentTitle, PurchaseDocBadge } from "./badges";
import { totalItems } from "./lines";

export default function PurchasePage({ uid }: { uid: string }) {
  const purchase = useLoad(() => call("purchase", { uid }), [uid]);
  return <Loaded from={purchase}>{data => <Purchase purchase={data} onChange={purchase.set} />}</Loaded>;
}

const columns = (withVat: boolean, boleta: boolean): Column<PurchaseLine>[] => [
  {
    key: "description",
    header: "Descripción",
    render: line => <Description arrives line={line} exempt={withVat && !line.taxable} />,
  },
  { key: "qty", header: "Cantidad", align: "right", render: line => formatQty(line.qty_milli) },
  {
    key: "cost",
    header: costHeader(boleta, withVat),
    align: "right",
    render: line => formatMoney(line.unit_cost_minor),
  },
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
  const awaitsInvoice = !voided && isGuide(purchase.doc_kind);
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
            {purchase.received_stock && !voided && <Badge tone="info">Ingresó a bodega</Badge>}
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
            {balance > 0 && can("dinero.registrar") && (
              <Button variant={awaitsInvoice ? "secondary" : "primary"} onClick={() => setDialog("pay")}>
                Registrar pago
              </Button>
            )}
            {(voided ? purchase.replaced_by.length === 0 : awaitsInvoice) && can("compras.crear") && (
              <Button onClick={() => navigate(`/compras/doc/nueva?de=${uid}`)}>
                {voided ? "Registrar de nuevo" : "Registrar su factura"}
              </Button>
            )}
          </>
        }
        notices={
          <>
            {voided && <VoidedNotice title="Documento anulado" {...purchase} />}
            {awaitsInvoice && (
              <Notice title="Falta su factura">
                Cuando llegue, elige «Registrar su factura»: toma el lugar de esta guía, y su IVA pasa a ser crédito. Si
                ya la registraste aparte, anúlala antes: con las dos, la deuda se cuenta dos veces.
              </Notice>
            )}
          </>
        }
        side={
          <>
            <Card title="Totales">
              <Totals items={totalItems(purchase.totals, "IVA")} />
            </Card>
            {!voided && <PaymentCard purchase={purchase} balance={balance} onChange={onChange} />}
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
          <Table
            columns={columns(purchase.totals.tax_minor > 0, isBoleta(purchase.doc_kind))}
            rows={purchase.lines}
            rowKey={line => line.line_no}
          />
        </Card>
        <AttachmentsPanel entity="compra" uid={uid} />
        <Remarks text={purchase.notes} />
        <History entries={purchase.timeline} />
      </RecordPage>
      {dialog === "pay" && (
        <PaymentDialog
          title={`Pagar a ${purchase.supplier_name}`}
          due={balance}
          beyond={purchase.beyond.left_minor}
          onPay={pay}
          onClose={close}
        />
      )}
      {dialog === "void" && <VoidPurchaseDialog purchase={purchase} onChange={onChange} onClose={close} />}
    </>
  );
}

function PaymentCard({ purchase, balance, onChange }: PurchaseProps & { balance: number }) {
  const { uid, due_date, payments, supplier_uid } = purchase;
  const { paid, left } = paidFor(purchase);
  const voidPayment = async (number: string, reason: string) =>
    onChange(await call("void_purchase_payment", { uid, number, reason }, purchase));
  return (
    <Card title="Pago">
      <Totals
        items={[
          { label: "Vence", value: formatDate(due_date) },
          { label: "Pagado", value: formatMoney(paid) },
          left > 0
            ? { label: "Pagado de más", value: formatMoney(left), tone: "warning" }
            : { label: "Saldo", value: formatMoney(balance), tone: balance > 0 ? "warning" : "success" },
        ]}
      />
      <PaymentsMade payments={payments} document="la compra" onVoid={voidPayment} />
      <PaidBeyond document="compra" party={supplier_uid} of={purchase} />
    </Card>
  );
}

function VoidPurchaseDialog({ purchase, onChange, onClose }: PurchaseProps & { onClose(): void }) {
  const counted = useCounted({
    moves: stock => `Quedan ${stock}: los devolví`,
    allMove: "Sin lo de esta compra",
    voids: true,
  });
  const { uid } = purchase;
  const annul = async (reason: string) => {
    const seenMinor = balanceOf(purchase);
    onChange(await counted.run(countHolds => call("void_purchase", { uid, reason, seenMinor, countHolds }, purchase)));
    onClose();
  };
  return (
    <>
      <ReasonToVoid
        booked={[purchase.issue_date, ...purchase.payments.map(payment => payment.date)]}
        taxed={givesCredit(purchase.doc_kind) ? [purchase.issue_date] : []}
        notedAt={purchase.timeline[0]?.at}
        title={`Anular ${purchase.number}`}
        action="Anular documento"
        busyAction="Anulando…"
        placeholder="Ej. monto mal digitado"
        onSave={annul}
        onClose={onClose}
      >
        {purchase.payments.length > 0 && "¿Solo un pago está mal? Anúlalo en «Pago». "}
        Aquí se anulan la deuda y los pagos registrados
        {purchase.received_stock && ", y la mercadería que ingresó con este documento sale del stock"}. Nada se borra.
        Después puedes registrarlo de nuevo corregido, sin volver a escribir sus líneas.
      </ReasonToVoid>
      {counted.dialog}
    </>
  );
}
