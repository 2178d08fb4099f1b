import { Printer } from "lucide-react";
import type { ReactNode } from "react";
import type { BusinessProfile, DocLine, DocTotals, Receiver, SaleTerms } from "../../app/api";
import { printPage } from "../../app/shell";
import { Button, formatDate, formatMoney, formatPpm, formatQty, formatRut } from "../../ui";
import { joined, paymentTermsText, referenceKindLabel } from "./texts";
import "./print.css";

const INTERNAL_LEGEND = "DOCUMENTO INTERNO — NO TRIBUTARIO";
const PRINT_TITLES = { COT: "COTIZACIÓN", VEN: "COMPROBANTE DE VENTA", FV: "FACTURA INTERNA" };

export const PrintButton = () => (
  <Button variant="secondary" icon={Printer} onClick={() => printPage()}>
    Imprimir
  </Button>
);

/** A page that only paper shows. What stands beside it on the screen carries `no-print`. */
export const PrintedPage = ({ children }: { children: ReactNode }) => (
  <article className="printed only-print" aria-hidden>
    {children}
  </article>
);

/** Who issues the document. */
export function PrintLetterhead({
  business,
  activity = true,
}: {
  business: BusinessProfile | null;
  activity?: boolean;
}) {
  return (
    <div className="letterhead">
      {business?.logo && <img src={business.logo} alt="" />}
      <div>
        <strong>{business?.legal_name || business?.name || "Mi negocio"}</strong>
        {business?.rut && <div>RUT {formatRut(business.rut)}</div>}
        {activity && business?.activity && <div>{business.activity}</div>}
        {business?.address && <div>{business.address}</div>}
        <div>{joined(" · ", business?.phone, business?.email)}</div>
      </div>
    </div>
  );
}

/** The document's name in a box, at the right of the letterhead. */
export const PrintTitle = ({ title, number, legend }: { title: string; number: string; legend?: string }) => (
  <div className="print-title">
    <strong>{title}</strong>
    <span className="mono">{number}</span>
    {legend && <small>{legend}</small>}
  </div>
);

/** "Cliente: Ana Rojas"; nothing when there is nothing to say. */
export const Fact = ({
  label,
  wide,
  right,
  children,
}: {
  label: string;
  wide?: boolean;
  right?: boolean;
  children: ReactNode;
}) =>
  children ? (
    <div className={wide ? "wide" : right ? "right" : undefined}>
      <strong>{label}:</strong> {children}
    </div>
  ) : null;

interface PrintedDocument {
  number: string;
  customer_name: string;
  issue_date: string;
  valid_until?: string | null;
  due_date?: string | null;
  terms?: SaleTerms | null;
  lines: DocLine[];
  totals: DocTotals;
  notes: string | null;
}

export function SaleDocumentPrint({
  kind,
  document,
  business,
}: {
  kind: keyof typeof PRINT_TITLES;
  document: PrintedDocument;
  business: BusinessProfile | null;
}) {
  const { terms, totals } = document;
  const references = terms?.references ?? [];
  return (
    <PrintedPage>
      <header>
        <PrintLetterhead business={business} />
        <PrintTitle title={PRINT_TITLES[kind]} number={document.number} legend={INTERNAL_LEGEND} />
      </header>
      <Parties document={document} receiver={kind === "FV" ? (terms?.receiver ?? null) : null} />
      {references.length > 0 && (
        <table>
          <thead>
            <tr>
              <th>Referencia</th>
              <th>Folio</th>
              <th>Fecha</th>
              <th>Detalle</th>
            </tr>
          </thead>
          <tbody>
            {references.map((reference, index) => (
              <tr key={index}>
                <td>{referenceKindLabel(reference.kind)}</td>
                <td>{reference.folio}</td>
                <td>{reference.date && formatDate(reference.date)}</td>
                <td>{reference.note}</td>
              </tr>
            ))}
          </tbody>
        </table>
      )}
      <table className="print-lines">
        <thead>
          <tr>
            <th>Descripción</th>
            <th className="right">Cant.</th>
            <th className="right">Precio</th>
            <th className="right">Desc.</th>
            <th className="right">Total</th>
          </tr>
        </thead>
        <tbody>
          {document.lines.map(line => (
            <tr key={line.line_no}>
              <td>{line.description}</td>
              <td className="right">{formatQty(line.qty_milli)}</td>
              <td className="right">{formatMoney(line.unit_price_minor)}</td>
              <td className="right">{line.discount_ppm > 0 && formatPpm(line.discount_ppm, 2)}</td>
              <td className="right">{formatMoney(line.net_minor)}</td>
            </tr>
          ))}
        </tbody>
      </table>
      <PrintTotals totals={totals} taxLabel="IVA (referencial)" />
      {document.notes && (
        <p className="keep-lines">
          <strong>Observaciones:</strong> {document.notes}
        </p>
      )}
      <footer>
        <strong>{INTERNAL_LEGEND}</strong>
        <div>Este documento no reemplaza ni constituye una factura, boleta u otro documento tributario.</div>
        <div>Generado con ORVANE ERP</div>
      </footer>
    </PrintedPage>
  );
}

function Parties({ document, receiver }: { document: PrintedDocument; receiver: Receiver | null }) {
  const terms = document.terms ?? null;
  const due = document.due_date ?? (terms?.payment === "credito" ? terms.due_date : null);
  const dueFact = (
    <Fact label="Vencimiento" right>
      {due && formatDate(due)}
    </Fact>
  );
  const payment = (
    <Fact label="Forma de pago" wide>
      {paymentTermsText(terms)}
    </Fact>
  );
  const date = (
    <Fact label="Fecha" right>
      {formatDate(document.issue_date)}
    </Fact>
  );
  if (!receiver) {
    return (
      <section className="print-facts">
        <Fact label="Cliente">{document.customer_name}</Fact>
        {date}
        <Fact label="Válida hasta">{document.valid_until && formatDate(document.valid_until)}</Fact>
        {dueFact}
        {payment}
      </section>
    );
  }
  return (
    <section className="print-facts framed">
      <Fact label="Señor(es)">{receiver.name || document.customer_name}</Fact>
      {date}
      <Fact label="RUT">{receiver.rut && formatRut(receiver.rut)}</Fact>
      {dueFact}
      <Fact label="Giro" wide>
        {receiver.activity}
      </Fact>
      <Fact label="Dirección" wide>
        {(receiver.address || receiver.commune) && joined(", ", receiver.address, receiver.commune, receiver.city)}
      </Fact>
      <Fact label="Contacto" wide>
        {joined(" · ", receiver.contact, receiver.phone, receiver.email)}
      </Fact>
      {payment}
    </section>
  );
}

export const PrintTotals = ({ totals, taxLabel }: { totals: DocTotals; taxLabel: string }) => (
  <dl className="print-totals">
    {totals.tax_minor > 0 && (
      <>
        <dt>Neto</dt>
        <dd>{formatMoney(totals.net_minor)}</dd>
        {totals.exempt_minor > 0 && (
          <>
            <dt>Exento</dt>
            <dd>{formatMoney(totals.exempt_minor)}</dd>
          </>
        )}
        <dt>{taxLabel}</dt>
        <dd>{formatMoney(totals.tax_minor)}</dd>
      </>
    )}
    <dt className="sum">TOTAL</dt>
    <dd className="sum">{formatMoney(totals.total_minor)}</dd>
  </dl>
);
