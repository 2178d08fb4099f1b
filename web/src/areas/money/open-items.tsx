import { CheckCircle2 } from "lucide-react";
import { formatDate, formatMoney } from "../../base";
import type { DueKind, DueRow, MoneyOverview } from "../../base/api";
import { useMayOpen } from "../../core/area";
import { call } from "../../core/backend";
import { linkPath } from "../../core/paths";
import { navigate } from "../../core/router";
import { Badge, type Column, DataTable, EmptyState, Loaded, useLoad } from "../../ui";
import { dueText } from "./due";

const TEXTS = {
  cobro: {
    label: "Dinero que te deben",
    party: "Cliente",
    total: "Total por cobrar",
    hint: "Los cobros se registran en cada venta.",
    empty: { title: "Nadie te debe dinero", text: "Las ventas a crédito aparecen aquí hasta que se pagan." },
  },
  pago: {
    label: "Dinero que debes",
    party: "A quién",
    total: "Total por pagar",
    hint: "Los pagos se registran en cada documento o gasto.",
    empty: { title: "No debes nada", text: "Las compras y gastos sin pagar aparecen aquí." },
  },
};

export const Receivables = () => <OpenItems kind="cobro" />;
export const Payables = () => <OpenItems kind="pago" />;

function OpenItems({ kind }: { kind: DueKind }) {
  const overview = useLoad(() => call("money_overview"), []);
  return <Loaded from={overview}>{data => <OpenItemList kind={kind} overview={data} />}</Loaded>;
}

function OpenItemList({ kind, overview }: { kind: DueKind; overview: MoneyOverview }) {
  const mayOpen = useMayOpen();
  const texts = TEXTS[kind];
  const side = kind === "cobro" ? "receivable" : "payable";
  const [rows, overdue] = [overview[`${side}s`], overview[`${side}_overdue_minor`]];
  if (rows.length === 0) return <EmptyState icon={CheckCircle2} {...texts.empty} />;

  const opens = rows.some(row => mayOpen(row.link));
  const term = (row: DueRow) => {
    const { text, tone } = dueText(row.due_date, overview.today);
    return <Badge tone={tone}>{text}</Badge>;
  };
  const columns: Column<DueRow>[] = [
    { key: "due", header: "Vence", width: "max-content", render: row => formatDate(row.due_date) },
    { key: "term", header: "Plazo", width: "max-content", render: term },
    { key: "party", header: texts.party, width: "minmax(7rem, 1fr)", render: row => row.party },
    { key: "document", header: "Documento", width: "minmax(8rem, 1fr)", render: row => row.document },
    {
      key: "amount",
      header: "Monto",
      spare: true,
      width: "max-content",
      align: "right",
      render: row => formatMoney(row.amount_minor),
    },
    {
      key: "pending",
      header: "Saldo",
      width: "max-content",
      align: "right",
      render: row => <strong>{formatMoney(row.pending_minor)}</strong>,
    },
  ];
  return (
    <>
      <div className="figures">
        <span>
          {texts.total}: <strong>{formatMoney(overview[`${side}_minor`])}</strong>
        </span>
        {overdue > 0 && (
          <span className="text-danger">
            Atrasado: <strong>{formatMoney(overdue)}</strong>
          </span>
        )}
        {opens && <small className="muted push">{texts.hint}</small>}
      </div>
      <DataTable
        label={texts.label}
        columns={columns}
        rows={rows}
        rowKey={row => rows.indexOf(row)}
        onOpen={opens ? row => mayOpen(row.link) && navigate(linkPath(row.link)) : undefined}
      />
    </>
  );
}
