import { useState } from "react";
import { formatDate, formatMoney, joined } from "../../base";
import type { ExpenseDetail } from "../../base/api";
import { call } from "../../core/backend";
import { Card, DetailList, History, Loaded, Notice, RecordPage, Totals, useLoad } from "../../ui";
import { ReasonToVoid } from "../business/reason-to-void";
import { AttachmentsPanel } from "../documents/attach";
import { PaymentsMade } from "../money/amounts";
import { type Payment, PaymentDialog } from "../money/payment-dialog";
import { WriteButton } from "../money/write-button";
import { balanceOf, ExpenseBadge, quantityText } from "./parts";

export default function ExpensePage({ uid }: { uid: string }) {
  const expense = useLoad(() => call("expense", { uid }), [uid]);
  return <Loaded from={expense}>{data => <Expense expense={data} onChange={expense.set} />}</Loaded>;
}

function Expense({ expense, onChange }: { expense: ExpenseDetail; onChange(expense: ExpenseDetail): void }) {
  const [dialog, setDialog] = useState<"pay" | "void" | null>(null);
  const { uid, number } = expense;
  const voided = expense.status === "anulado";
  const balance = balanceOf(expense);
  const close = () => setDialog(null);

  async function pay(payment: Payment) {
    const paid = await call("pay_expense", { uid, ...payment });
    onChange(paid);
    return paid.payment_state === "pagado" ? "Gasto pagado completo." : "Abono registrado.";
  }
  async function annul(reason: string) {
    onChange(await call("void_expense", { uid, reason }));
    close();
  }
  return (
    <>
      <RecordPage
        back={{ label: "Gastos", to: "/gastos?tab=registro" }}
        title={expense.description}
        badges={<ExpenseBadge expense={expense} />}
        subtitle={joined(" · ", number, expense.category, formatDate(expense.date), expense.supplier_name)}
        actions={
          <>
            {!voided && (
              <WriteButton variant="ghost" onClick={() => setDialog("void")}>
                Anular
              </WriteButton>
            )}
            {balance > 0 && <WriteButton onClick={() => setDialog("pay")}>Registrar pago</WriteButton>}
          </>
        }
        notices={
          voided && (
            <Notice tone="warning" title="Gasto anulado">
              {expense.void_reason}
            </Notice>
          )
        }
        side={<Amounts {...expense} />}
      >
        <Details {...expense} />
        <AttachmentsPanel entity="gasto" uid={uid} />
        <History entries={expense.timeline} />
      </RecordPage>
      {dialog === "pay" && <PaymentDialog title={`Pagar ${number}`} due={balance} onPay={pay} onClose={close} />}
      {dialog === "void" && (
        <ReasonToVoid
          booked={[expense.date, ...expense.payments.map(payment => payment.date)]}
          taxed={[expense.tax_minor > 0 && expense.date]}
          title={`Anular ${number}`}
          action="Anular gasto"
          busyAction="Anulando…"
          placeholder="Ej. monto mal digitado"
          onSave={annul}
          onClose={close}
        >
          Se anulan la deuda y los pagos registrados
          {expense.payments.length > 0 && ": el dinero vuelve a la cuenta de donde salió"}. Nada se borra; después
          puedes registrar el gasto corregido.
        </ReasonToVoid>
      )}
    </>
  );
}

function Details(expense: ExpenseDetail) {
  const quantity = quantityText(expense.quantity_milli, expense.unit_minor);
  return (
    <Card title="Detalle">
      <DetailList
        items={[
          { label: "Categoría", value: `${expense.category} · ${expense.group_name}` },
          !!quantity && { label: "Cantidad × valor", value: quantity },
          { label: "Proveedor", value: expense.supplier_name ?? "—" },
          { label: "Fecha", value: formatDate(expense.date) },
          { label: "Vence", value: formatDate(expense.due_date) },
          !!expense.notes && { label: "Notas", value: <span className="keep-lines">{expense.notes}</span> },
        ]}
      />
    </Card>
  );
}

function Amounts(expense: ExpenseDetail) {
  const balance = balanceOf(expense);
  const taxed = expense.tax_minor > 0;
  return (
    <Card title="Montos">
      <Totals
        items={[
          taxed && { label: "Neto", value: formatMoney(expense.net_minor) },
          taxed && { label: "IVA crédito (estimado)", value: formatMoney(expense.tax_minor) },
          { label: "Total", value: formatMoney(expense.total_minor), strong: true },
          { label: "Pagado", value: formatMoney(expense.paid_minor) },
          { label: "Saldo", value: formatMoney(balance), tone: balance > 0 ? "warning" : "success" },
        ]}
      />
      <PaymentsMade payments={expense.payments} />
    </Card>
  );
}
