import { Pencil } from "lucide-react";
import { documentTotals, formatDate, formatMoney, joined } from "../../base";
import type { DocLine, QuoteDetail } from "../../base/api";
import { call } from "../../core/backend";
import { navigate } from "../../core/router";
import { useSession } from "../../core/session";
import { Button, Card, Loaded, Notice, PrintButton, RecordPage, Totals, useAction, useLoad, useToast } from "../../ui";
import { vatRateOf } from "../business/vat";
import { QuoteStatusBadge } from "./badges";
import { holdVat } from "./draft";
import { LinesTable } from "./lines";
import { SaleDocumentPrint } from "./print";
import "./sales.css";

export default function QuotePage({ uid }: { uid: string }) {
  const quote = useLoad(() => call("quote", { uid }), [uid]);

  return <Loaded from={quote}>{data => <Quote quote={data} onChange={quote.set} />}</Loaded>;
}

interface QuoteProps {
  quote: QuoteDetail;
  onChange(quote: QuoteDetail): void;
}

/** An expired quote can still be renewed, accepted and converted. */
const isOpen = ({ status }: QuoteDetail) => ["borrador", "enviada", "aceptada", "vencida"].includes(status);

function Actions({ quote, undecided, onChange }: QuoteProps & { undecided: boolean }) {
  const { can } = useSession();
  const toast = useToast();
  const mark = useAction(
    async (status: string) => onChange(await call("set_quote_status", { uid: quote.uid, status }, quote)),
    { errorAsToast: true },
  );
  const convert = useAction(
    async () => {
      const sale = await call("convert_quote", { uid: quote.uid }, quote);
      toast("success", `${quote.number} se convirtió en ${sale.number}. Revisa y marca la venta como efectuada.`);
      navigate(`/ventas/${sale.uid}`);
    },
    { errorAsToast: true },
  );

  const { status, outdated } = quote;
  const open = isOpen(quote) && can("ventas.crear");
  const rejected = status === "rechazada" && can("ventas.crear");
  return (
    <>
      {open && (
        <Button variant="ghost" disabled={mark.busy} onClick={() => mark.run("rechazada")}>
          Rechazada
        </Button>
      )}
      {rejected && (
        <Button variant="ghost" disabled={mark.busy} onClick={() => mark.run("enviada")}>
          Volver a abrir
        </Button>
      )}
      <PrintButton
        name={quote.number}
        paper={business => <SaleDocumentPrint kind="COT" document={quote} business={business} />}
      />
      {open && (
        <Button variant="secondary" icon={Pencil} onClick={() => navigate(`/cotizaciones/${quote.uid}/editar`)}>
          Editar
        </Button>
      )}
      {open && (status === "borrador" || outdated) && (
        <Button variant="secondary" disabled={mark.busy} onClick={() => mark.run("enviada")}>
          Marcar enviada
        </Button>
      )}
      {(rejected || (open && (status !== "aceptada" || outdated))) && (
        <Button variant="secondary" disabled={mark.busy} onClick={() => mark.run("aceptada")}>
          Cliente aceptó
        </Button>
      )}
      {open && (
        <Button disabled={convert.busy || undecided} onClick={convert.run}>
          Convertir en venta
        </Button>
      )}
    </>
  );
}

/** It was told before there was VAT, or at another rate: only the user knows what its customer agreed to. */
function TotalQuestion({ quote, now, rate_ppm, onChange }: QuoteProps & { now: number; rate_ppm: number | null }) {
  const { uid, customer_uid, customer_name, totals } = quote;
  const save = useAction(
    async (lines: DocLine[]) => {
      const input = { ...quote, prospect_name: customer_uid ? null : customer_name, lines };
      onChange(await call("save_quote", { uid, input }, quote));
    },
    { errorAsToast: true },
  );
  return (
    <Notice
      tone="warning"
      title="¿Cuánto paga tu cliente?"
      actions={
        <>
          {totals.net_minor === 0 && (
            <Button
              size="sm"
              variant="secondary"
              disabled={save.busy}
              onClick={() => save.run(holdVat(quote.lines, rate_ppm))}
            >
              Mantener {formatMoney(totals.total_minor)}
            </Button>
          )}
          <Button size="sm" variant="secondary" disabled={save.busy} onClick={() => save.run(quote.lines)}>
            Cambiar a {formatMoney(now)}
          </Button>
        </>
      }
    >
      La cotización dice {formatMoney(totals.total_minor)} y con tu IVA de hoy son {formatMoney(now)}. Elige antes de
      convertirla en venta; si el total cambia, acuérdalo con tu cliente.
    </Notice>
  );
}

const Outdated = ({ quote: { status } }: { quote: QuoteDetail }) => (
  <Notice tone="warning" title={`Cambió después de ${status === "aceptada" ? "que tu cliente la aceptó" : "enviarla"}`}>
    Tu cliente tiene la versión anterior: envíale esta y márcala de nuevo.
  </Notice>
);

function Converted({ quote }: { quote: QuoteDetail }) {
  const { sale_uid, sale_number, sale_total_minor: sold, totals } = quote;
  const open = (
    <Button size="sm" variant="secondary" onClick={() => navigate(`/ventas/${sale_uid}`)}>
      Ver la venta
    </Button>
  );
  if (sold === null)
    return (
      <Notice tone="warning" title={`Convertida en ${sale_number}, que fue anulada`} actions={open}>
        Una cotización se convierte una sola vez. Si el cliente la quiere igual, abre la venta y regístrala de nuevo.
      </Notice>
    );
  return (
    <Notice tone="success" title={`Convertida en ${sale_number}`} actions={open}>
      {sold !== totals.total_minor
        ? `La cotización decía ${formatMoney(totals.total_minor)} y la venta quedó en ${formatMoney(sold)}.`
        : "Se copiaron cliente, productos, cantidades, precios y descuentos sin volver a digitar."}
    </Notice>
  );
}

function Quote({ quote, onChange }: QuoteProps) {
  const { status, totals } = quote;
  const { can } = useSession();
  const business = useLoad(() => call("business"), []).data;
  const rate_ppm = vatRateOf(business);
  const taxed = totals.tax_minor > 0;
  const now = business && isOpen(quote) ? documentTotals(quote.lines, rate_ppm).total_minor : totals.total_minor;
  const undecided = now !== totals.total_minor;
  return (
    <RecordPage
      back={{ label: "Cotizaciones", to: "/ventas?tab=cotizaciones" }}
      title={quote.number}
      badges={<QuoteStatusBadge status={status} />}
      subtitle={joined(
        " · ",
        quote.customer_name,
        `emitida ${formatDate(quote.issue_date)}`,
        quote.valid_until && `válida hasta ${formatDate(quote.valid_until)}`,
      )}
      actions={<Actions quote={quote} undecided={undecided} onChange={onChange} />}
      notices={
        quote.sale_uid ? (
          <Converted quote={quote} />
        ) : (
          <>
            {quote.outdated && <Outdated quote={quote} />}
            {undecided && can("ventas.crear") && (
              <TotalQuestion quote={quote} now={now} rate_ppm={rate_ppm} onChange={onChange} />
            )}
          </>
        )
      }
      side={
        <Card title="Total">
          <Totals
            items={[
              taxed && { label: "Neto", value: formatMoney(totals.net_minor) },
              taxed && totals.exempt_minor > 0 && { label: "Exento", value: formatMoney(totals.exempt_minor) },
              taxed && { label: "IVA", value: formatMoney(totals.tax_minor) },
              { label: "Total", value: formatMoney(totals.total_minor), strong: true },
            ]}
          />
          <p className="small muted sale-legend">Una cotización no mueve stock ni dinero.</p>
        </Card>
      }
    >
      <LinesTable document={quote} rate_ppm={rate_ppm} />
    </RecordPage>
  );
}
