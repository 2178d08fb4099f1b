import { Pencil } from "lucide-react";
import { useState } from "react";
import { formatDate, formatMoney, formatPpm, formatQty, joined } from "../../base";
import type { BusinessProfile, DispatchRow, SaleDetail } from "../../base/api";
import { call } from "../../core/backend";
import { usePrefs } from "../../core/prefs";
import { navigate } from "../../core/router";
import { useSession } from "../../core/session";
import {
  Badge,
  Button,
  Card,
  DetailList,
  History,
  Loaded,
  Notice,
  PrintButton,
  RecordPage,
  Row,
  Totals,
  TwoLines,
  useAction,
  useLoad,
  useToast,
} from "../../ui";
import { isDraft, SaleStatusBadges } from "../customers/sale-badges";
import { DocumentChain } from "../documents/chain";
import { ShipmentsCard } from "../shipments/card";
import { balanceOf, DispatchStatusBadge, isEffected } from "./badges";
import { DocumentConditions } from "./conditions";
import { EffectSaleDialog, MarkDocumentedDialog, RegisterPaymentDialog, VoidSaleDialog } from "./dialogs";
import { DispatchButton, DispatchDialog } from "./dispatch";
import { LinesTable, TotalsCard } from "./lines";
import { SaleDocumentPrint } from "./print";
import "./sales.css";

type Dialog = "effect" | "pay" | "document" | "void";

export default function SalePage({ uid }: { uid: string }) {
  const sale = useLoad(() => call("sale", { uid }), [uid]);
  const business = useLoad(() => call("business"), []);
  return (
    <Loaded from={sale}>
      {data => <Sale sale={data} business={business.data ?? null} onChange={sale.set} onReload={sale.reload} />}
    </Loaded>
  );
}

interface SaleProps {
  sale: SaleDetail;
  business: BusinessProfile | null;
  onChange(sale: SaleDetail): void;
  onReload(): void;
}

function Sale({ sale, business, onChange, onReload }: SaleProps) {
  const { can } = useSession();
  const [dialog, setDialog] = useState<Dialog | null>(null);
  const effected = isEffected(sale);
  const balance = balanceOf(sale);
  const dialogProps = {
    sale,
    onClose: () => setDialog(null),
    onDone: (changed: SaleDetail) => {
      setDialog(null);
      onChange(changed);
    },
  };

  return (
    <>
      <RecordPage
        back={{ label: "Ventas", to: "/ventas" }}
        title={sale.number}
        badges={
          <>
            {sale.doc_type === "FV" && <Badge tone="accent">Factura interna</Badge>}
            <SaleStatusBadges sale={sale} />
          </>
        }
        subtitle={joined(" · ", sale.customer_name, formatDate(sale.issue_date), sale.payment_method)}
        actions={<Actions sale={sale} open={setDialog} />}
        notices={<Notices sale={sale} onDocument={() => setDialog("document")} onChange={onChange} />}
        side={
          <>
            <TotalsCard
              document={sale}
              rate_ppm={business?.tax_rate_ppm ?? null}
              balance={effected ? balance : undefined}
            />
            {effected && can("costos.ver") && <MarginCard sale={sale} />}
            <DocumentationCard sale={sale} onDocument={() => setDialog("document")} />
          </>
        }
      >
        <Card title="Cadena del documento" subtitle="Cómo llegó esta venta hasta aquí, sin volver a digitar">
          <DocumentChain entries={sale.chain} current={sale.number} />
        </Card>
        <LinesTable document={sale} />
        {sale.terms && <DocumentConditions sale={sale} terms={sale.terms} />}
        {sale.dispatch.length > 0 && <PendingCard rows={sale.dispatch} onDone={onReload} />}
        {effected && <ShipmentsCard sale={sale} onDone={onReload} />}
        {sale.payments.length > 0 && <PaymentsCard {...sale} />}
        <History entries={sale.timeline} />
      </RecordPage>
      {dialog === "effect" && <EffectSaleDialog {...dialogProps} />}
      {dialog === "pay" && <RegisterPaymentDialog {...dialogProps} />}
      {dialog === "document" && <MarkDocumentedDialog {...dialogProps} />}
      {dialog === "void" && <VoidSaleDialog {...dialogProps} />}
    </>
  );
}

function Actions({ sale, open }: { sale: SaleDetail; open(dialog: Dialog): void }) {
  const { can } = useSession();
  const draft = isDraft(sale);
  return (
    <>
      {sale.commercial_state !== "anulada" && can("ventas.anular") && (
        <Button variant="ghost" onClick={() => open("void")}>
          Anular
        </Button>
      )}
      {isEffected(sale) && (
        <PrintButton
          name={sale.number}
          paper={business => (
            <SaleDocumentPrint kind={sale.doc_type === "FV" ? "FV" : "VEN"} document={sale} business={business} />
          )}
        />
      )}
      {draft && can("ventas.crear") && (
        <Button variant="secondary" icon={Pencil} onClick={() => navigate(`/ventas/${sale.uid}/editar`)}>
          Editar
        </Button>
      )}
      {draft && can("ventas.efectuar") && (
        <Button autoFocus onClick={() => open("effect")}>
          Venta efectuada
        </Button>
      )}
      {balanceOf(sale) > 0 && can("cobros.registrar") && <Button onClick={() => open("pay")}>Registrar pago</Button>}
    </>
  );
}

interface DocumentingProps {
  sale: SaleDetail;
  onDocument(): void;
}

function Notices({ sale, onDocument, onChange }: DocumentingProps & { onChange(sale: SaleDetail): void }) {
  const { can } = useSession();
  const toast = useToast();
  const [later, setLater] = useState(false);
  const skip = useAction(
    async () => {
      onChange(await call("set_documentation_not_applicable", { uid: sale.uid }));
      toast("info", "Marcada como “no aplica”.");
    },
    { errorAsToast: true },
  );
  const postpone = () => {
    setLater(true);
    toast("info", "Te lo recordaremos en la lista de pendientes y en las alertas.");
  };

  if (sale.commercial_state === "anulada")
    return (
      <Notice tone="warning" title="Venta anulada">
        {sale.void_reason}
      </Notice>
    );
  if (isDraft(sale))
    return (
      <Notice title="Borrador">
        Todavía no mueve stock ni dinero.{" "}
        {can("ventas.efectuar")
          ? "Cuando el cliente confirme, presiona “Venta efectuada”."
          : "Tu rol la guarda; quien puede marcar ventas como efectuadas la completa, y entonces se registra el cobro."}
      </Notice>
    );
  if (sale.documentation_state !== "pendiente" || later) return null;
  const actions = can("ventas.documentar") && (
    <>
      <Button size="sm" onClick={onDocument}>
        Marcar como documentada
      </Button>
      <Button size="sm" variant="secondary" onClick={postpone}>
        Recordármelo después
      </Button>
      <Button size="sm" variant="ghost" disabled={skip.busy} onClick={skip.run}>
        No aplica
      </Button>
    </>
  );
  return (
    <Notice tone="warning" title="Esta venta está pendiente de documentación tributaria" actions={actions}>
      {can("ventas.documentar")
        ? "Si corresponde, emite la factura o boleta en el sistema oficial y luego anota aquí su número. "
        : "Su factura o boleta la anota aquí quien puede marcar ventas como documentadas, como el dueño. "}
      ORVANE no emite ni envía documentos.
    </Notice>
  );
}

function PendingCard({ rows, onDone }: { rows: DispatchRow[]; onDone(): void }) {
  const { can } = useSession();
  const [open, setOpen] = useState<DispatchRow | null>(null);
  return (
    <Card flush title="Por despachar" subtitle="Productos que toman reservas: se descuentan del stock al despachar.">
      {rows.map(row => (
        <Row key={row.id}>
          <span className="grow">
            <TwoLines
              main={row.product_name}
              sub={`Faltan ${formatQty(row.pending_milli)} de ${formatQty(row.ordered_milli)} ${row.unit}`}
            />
          </span>
          <DispatchStatusBadge row={row} />
          {can("ventas.efectuar") && <DispatchButton row={row} onClick={() => setOpen(row)} />}
        </Row>
      ))}
      {open && (
        <DispatchDialog
          row={open}
          onClose={() => setOpen(null)}
          onDone={() => {
            setOpen(null);
            onDone();
          }}
        />
      )}
    </Card>
  );
}

const PaymentsCard = ({ payments }: SaleDetail) => (
  <Card flush title="Pagos recibidos">
    {payments.map(payment => (
      <Row key={payment.number}>
        <span className="mono">{payment.number}</span>
        <span className="muted">{formatDate(payment.date)}</span>
        <span className="grow">
          {payment.method} · {payment.account}
        </span>
        <strong>{formatMoney(payment.amount_minor)}</strong>
      </Row>
    ))}
  </Card>
);

const share = (part: number, whole: number) => (whole > 0 ? formatPpm(Math.round((part / whole) * 1_000_000)) : "—");

function MarginCard({ sale: { totals, cost_minor, lines } }: { sale: SaleDetail }) {
  const { prefs, term } = usePrefs();
  const sold = totals.net_minor + totals.exempt_minor;
  const margin = sold - cost_minor;
  const uncosted = lines.filter(line => line.product_uid && line.unit_cost_e4 === null).map(line => line.description);
  return (
    <Card
      title={term("margen")}
      subtitle={
        prefs.view === "contador"
          ? "Costo promedio congelado al efectuar"
          : "Lo que te queda después del costo de los productos"
      }
    >
      <div className="stack tight">
        <Totals
          items={[
            { label: term("costo_venta"), value: formatMoney(cost_minor) },
            { label: term("margen"), value: formatMoney(margin), tone: margin < 0 ? "danger" : "success" },
            { label: "Margen sobre la venta", value: share(margin, sold) },
            { label: "Ganancia sobre el costo", value: share(margin, cost_minor) },
          ]}
        />
        {uncosted.length > 0 && (
          <p className="small text-warning">
            Al vender aún no tenía costo: {uncosted.join(", ")}. La ganancia real es menor.
          </p>
        )}
      </div>
    </Card>
  );
}

function DocumentationCard({ sale, onDocument }: DocumentingProps) {
  const { can } = useSession();
  const reference = sale.external_ref;
  const number = reference?.external_number && `Nº ${reference.external_number}`;
  return (
    <Card title="Documentación tributaria">
      {sale.documentation_state === "documentada" && reference ? (
        <>
          <DetailList
            items={[
              { label: "Estado", value: <Badge tone="success">Documentada</Badge> },
              { label: "Documento", value: joined(" ", reference.doc_kind, number) || "—" },
              { label: "Fecha", value: formatDate(reference.issue_date) },
              !!reference.observation && { label: "Observación", value: reference.observation },
            ]}
          />
          {can("ventas.documentar") && isEffected(sale) && (
            <Button size="sm" variant="ghost" onClick={onDocument}>
              Corregir
            </Button>
          )}
        </>
      ) : isEffected(sale) ? (
        <div className="line">
          {sale.documentation_state === "pendiente" ? (
            <Badge tone="warning">Pendiente</Badge>
          ) : (
            <Badge>No aplica</Badge>
          )}
          {can("ventas.documentar") && (
            <Button size="sm" variant="secondary" onClick={onDocument}>
              Marcar como documentada
            </Button>
          )}
        </div>
      ) : (
        <p className="muted">
          {isDraft(sale)
            ? "Se define al efectuar la venta, según la configuración de tu negocio."
            : "No aplica para esta venta."}
        </p>
      )}
    </Card>
  );
}
