import { Pencil } from "lucide-react";
import { formatDate, formatMoney, joined } from "../../base";
import type { QuoteDetail } from "../../base/api";
import { call } from "../../core/backend";
import { navigate } from "../../core/router";
import { useSession } from "../../core/session";
import { Button, Card, Loaded, Notice, PrintButton, RecordPage, Totals, useAction, useLoad, useToast } from "../../ui";
import { QuoteStatusBadge } from "./badges";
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

function Actions({ quote, onChange }: QuoteProps) {
  const { can } = useSession();
  const toast = useToast();
  const mark = useAction(
    async (status: string) => onChange(await call("set_quote_status", { uid: quote.uid, status })),
    { errorAsToast: true },
  );
  const convert = useAction(
    async () => {
      const sale = await call("convert_quote", { uid: quote.uid });
      toast("success", `${quote.number} se convirtió en ${sale.number}. Revisa y marca la venta como efectuada.`);
      navigate(`/ventas/${sale.uid}`);
    },
    { errorAsToast: true },
  );

  const { status } = quote;
  // An expired quote can still be renewed, accepted and converted.
  const open = ["borrador", "enviada", "aceptada", "vencida"].includes(status) && can("ventas.crear");
  return (
    <>
      {open && (
        <Button variant="ghost" disabled={mark.busy} onClick={() => mark.run("rechazada")}>
          Rechazada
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
      {open && status === "borrador" && (
        <Button variant="secondary" disabled={mark.busy} onClick={() => mark.run("enviada")}>
          Marcar enviada
        </Button>
      )}
      {open && status !== "aceptada" && (
        <Button variant="secondary" disabled={mark.busy} onClick={() => mark.run("aceptada")}>
          Cliente aceptó
        </Button>
      )}
      {open && (
        <Button disabled={convert.busy} onClick={convert.run}>
          Convertir en venta
        </Button>
      )}
    </>
  );
}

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
        Una cotización se convierte una sola vez. Si el cliente la quiere igual, registra una venta nueva.
      </Notice>
    );
  return (
    <Notice tone="success" title={`Convertida en ${sale_number}`} actions={open}>
      {sold < totals.total_minor
        ? `La venta quedó en ${formatMoney(sold)} de ${formatMoney(totals.total_minor)}.`
        : "Se copiaron cliente, productos, cantidades, precios y descuentos sin volver a digitar."}
    </Notice>
  );
}

function Quote({ quote, onChange }: QuoteProps) {
  const { status, totals } = quote;
  const taxed = totals.tax_minor > 0;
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
      actions={<Actions quote={quote} onChange={onChange} />}
      notices={quote.sale_uid && <Converted quote={quote} />}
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
      <LinesTable document={quote} />
    </RecordPage>
  );
}
