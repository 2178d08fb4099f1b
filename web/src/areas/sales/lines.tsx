import { formatDate, formatMoney, formatPpm, formatQty, readableLines } from "../../base";
import type { DocLine, DocTotals, SaleDetail } from "../../base/api";
import { usePrefs } from "../../core/prefs";
import { Card, type Column, Table, Totals } from "../../ui";
import { Description } from "../catalog/document-lines";
import { PaidBeyond, paidFor } from "../money/kept-payments";

type ReadLine = ReturnType<typeof readableLines<DocLine>>["lines"][number];

const columnsFor = (withVat: boolean): Column<ReadLine>[] => [
  { key: "description", header: "Descripción", render: line => <Description line={line} exempt={!line.taxable} /> },
  { key: "qty", header: "Cantidad", align: "right", render: line => formatQty(line.qty_milli) },
  {
    key: "price",
    header: withVat ? "Precio con IVA" : "Precio",
    align: "right",
    render: line => formatMoney(line.price),
  },
  {
    key: "discount",
    header: "Desc.",
    align: "right",
    render: line => (line.discount_ppm ? formatPpm(line.discount_ppm, 2) : "—"),
  },
  { key: "total", header: "Total", align: "right", render: line => formatMoney(line.total) },
];

interface LinesTableProps {
  document: { lines: DocLine[]; totals: DocTotals; notes: string | null };
  rate_ppm: number | null;
}

/** What a sale or a quote consists of. */
export function LinesTable({ document, rate_ppm }: LinesTableProps) {
  const { withVat, lines } = readableLines(document.lines, document.totals.total_minor, rate_ppm);
  return (
    <Card flush title="Detalle">
      <Table columns={columnsFor(withVat)} rows={lines} rowKey={line => line.line_no} />
      {document.notes && <p className="sale-notes muted keep-lines">{document.notes}</p>}
    </Card>
  );
}

interface TotalsCardProps {
  document: SaleDetail;
  rate_ppm: number | null;
  /** Given once the sale counts: what is still to be paid. */
  balance?: number;
}

/** In the words of the chosen view. Without tax there is nothing to split. */
export function TotalsCard({ document, rate_ppm, balance }: TotalsCardProps) {
  const { totals, due_date, customer_uid } = document;
  const { paid, left } = paidFor(document);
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
          balance !== undefined && { label: "Pagado", value: formatMoney(paid), tone: "success" },
          balance !== undefined &&
            (left > 0
              ? { label: "Pagado de más", value: formatMoney(left), tone: "warning" }
              : { label: "Saldo", value: formatMoney(balance), tone: balance > 0 ? "warning" : undefined }),
          !!balance && !!due_date && { label: "Vence", value: formatDate(due_date) },
        ]}
      />
      {balance !== undefined && <PaidBeyond document="venta" party={customer_uid} of={document} />}
    </Card>
  );
}
