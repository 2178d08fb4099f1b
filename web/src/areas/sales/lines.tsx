import { formatDate, formatMoney, formatPpm, formatQty } from "../../base";
import type { DocLine, DocTotals } from "../../base/api";
import { usePrefs } from "../../core/prefs";
import { Card, type Column, Table, Totals } from "../../ui";

const COLUMNS: Column<DocLine>[] = [
  { key: "description", header: "Descripción", render: line => line.description },
  { key: "qty", header: "Cantidad", align: "right", render: line => formatQty(line.qty_milli) },
  { key: "price", header: "Precio", align: "right", render: line => formatMoney(line.unit_price_minor) },
  {
    key: "discount",
    header: "Desc.",
    align: "right",
    render: line => (line.discount_ppm ? formatPpm(line.discount_ppm, 2) : "—"),
  },
  { key: "total", header: "Total", align: "right", render: line => formatMoney(line.net_minor) },
];

/** What a sale or a quote consists of. */
export const LinesTable = ({ document }: { document: { lines: DocLine[]; notes: string | null } }) => (
  <Card flush title="Detalle">
    <Table columns={COLUMNS} rows={document.lines} rowKey={line => line.line_no} />
    {document.notes && <p className="sale-notes muted keep-lines">{document.notes}</p>}
  </Card>
);

interface TotalsCardProps {
  document: { totals: DocTotals; paid_minor: number; due_date: string | null };
  rate_ppm: number | null;
  /** Given once the sale counts: what is still to be paid. */
  balance?: number;
}

/** In the words of the chosen view. Without tax there is nothing to split. */
export function TotalsCard({ document: { totals, paid_minor, due_date }, rate_ppm, balance }: TotalsCardProps) {
  const { term } = usePrefs();
  const rate = rate_ppm === null ? "" : ` (${formatPpm(rate_ppm, 4)})`;
  const taxed = totals.tax_minor > 0;
  return (
    <Card title="Montos">
      <Totals
        items={[
          totals.discount_minor > 0 && { label: "Descuentos", value: `− ${formatMoney(totals.discount_minor)}` },
          taxed && { label: term("neto"), value: formatMoney(totals.net_minor) },
          taxed && totals.exempt_minor > 0 && { label: term("exento"), value: formatMoney(totals.exempt_minor) },
          taxed && { label: term("impuesto") + rate, value: formatMoney(totals.tax_minor) },
          { label: "Total", value: formatMoney(totals.total_minor), strong: true },
          balance !== undefined && { label: "Pagado", value: formatMoney(paid_minor), tone: "success" },
          balance !== undefined && {
            label: "Saldo",
            value: formatMoney(balance),
            tone: balance > 0 ? "warning" : undefined,
          },
          !!balance && !!due_date && { label: "Vence", value: formatDate(due_date) },
        ]}
      />
    </Card>
  );
}
