import { formatDate, formatMoney, formatQty } from "../../base";
import type { BusinessProfile, PurchaseOrderDetail } from "../../base/api";
import { Fact, PrintedPage, PrintLetterhead, PrintTitle, PrintTotals } from "../../ui";

/** The order as the supplier gets it. */
export function PurchaseOrderPrint({ order, business }: { order: PurchaseOrderDetail; business: BusinessProfile }) {
  return (
    <PrintedPage>
      <header>
        <PrintLetterhead business={business} activity={false} />
        <PrintTitle title="ORDEN DE COMPRA" number={order.number} />
      </header>
      <section className="print-facts">
        <Fact label="Proveedor">{order.supplier_name}</Fact>
        <Fact label="Fecha" right>
          {formatDate(order.issue_date)}
        </Fact>
        <Fact label="Entrega">{order.expected_date && formatDate(order.expected_date)}</Fact>
      </section>
      <table className="print-lines">
        <thead>
          <tr>
            <th>Descripción</th>
            <th className="right">Cant.</th>
            <th className="right">Precio</th>
            <th className="right">Total</th>
          </tr>
        </thead>
        <tbody>
          {order.lines.map(line => (
            <tr key={line.line_no}>
              <td>{line.description}</td>
              <td className="right">{formatQty(line.qty_milli)}</td>
              <td className="right">{formatMoney(line.unit_cost_minor)}</td>
              <td className="right">{formatMoney(line.net_minor)}</td>
            </tr>
          ))}
        </tbody>
      </table>
      <PrintTotals totals={order.totals} taxLabel="IVA" />
      {order.notes && (
        <p className="keep-lines">
          <strong>Observaciones:</strong> {order.notes}
        </p>
      )}
      <footer>Generado con ORVANE ERP</footer>
    </PrintedPage>
  );
}
