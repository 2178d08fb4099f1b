import { FileText, Plus, ReceiptText, ShoppingBag } from "lucide-react";
import { useState } from "react";
import { counted, formatDate, formatMoney } from "../../base";
import type { QuoteListRow, SaleListRow } from "../../base/api";
import { call } from "../../core/backend";
import { navigate } from "../../core/router";
import { useSession } from "../../core/session";
import {
  Button,
  type Column,
  EmptyState,
  ListPage,
  Notice,
  SearchList,
  useLoad,
  useLongList,
  withCount,
} from "../../ui";
import { SaleStatusBadges } from "../customers/sale-badges";
import { balanceOf, QuoteStatusBadge } from "./badges";
import { DocumentBoletasDialog } from "./dialogs";
import "./sales.css";

export default function SalesList() {
  const { can } = useSession();
  const { data: counts, reload } = useLoad(
    () =>
      Promise.all(
        ["por_cobrar", "pendientes_doc", "borradores"].map(view => call("count_sales", { filter: { view } })),
      ),
    [],
  );
  const tabs = [
    { value: "ventas", label: "Ventas" },
    { value: "cotizaciones", label: "Cotizaciones" },
    { value: "por_cobrar", label: "Por cobrar", count: counts?.[0] ?? 0 },
    { value: "pendientes_doc", label: "Pendientes de documentación", count: counts?.[1] ?? 0 },
    { value: "borradores", label: "Borradores", count: counts?.[2] ?? 0 },
  ];
  const actions = can("ventas.crear") && (
    <>
      <Button variant="secondary" icon={ReceiptText} onClick={() => navigate("/ventas/nueva?tipo=FV")}>
        Factura interna
      </Button>
      <Button variant="secondary" icon={FileText} onClick={() => navigate("/cotizaciones/nueva")}>
        Nueva cotización
      </Button>
      <Button icon={Plus} keys="Alt N" onClick={() => navigate("/ventas/nueva")}>
        Nueva venta
      </Button>
    </>
  );
  return (
    <ListPage
      title="Vender"
      subtitle="Cotizaciones, ventas y facturas internas. Ninguno de estos documentos es tributario."
      tabs={tabs}
      actions={actions}
    >
      {tab => (tab === "cotizaciones" ? <Quotes /> : <Sales view={tab} drafts={counts?.[2] ?? 0} onMarked={reload} />)}
    </ListPage>
  );
}

const SALE_COLUMNS: Column<SaleListRow>[] = [
  { key: "number", header: "Número", width: "8rem", render: sale => <span className="mono">{sale.number}</span> },
  { key: "date", header: "Fecha", width: "7rem", render: sale => formatDate(sale.issue_date) },
  { key: "customer", header: "Cliente", render: sale => sale.customer_name },
  { key: "status", header: "Estado", width: "13rem", render: sale => <SaleStatusBadges sale={sale} compact /> },
  { key: "total", header: "Total", width: "8rem", align: "right", render: sale => formatMoney(sale.total_minor) },
  {
    key: "balance",
    header: "Saldo",
    width: "8rem",
    align: "right",
    render: sale => {
      const balance = balanceOf(sale);
      return balance > 0 ? (
        <span className="text-warning">{formatMoney(balance)}</span>
      ) : (
        <span className="faint">—</span>
      );
    },
  },
];

function Sales({ view, drafts, onMarked }: { view: string; drafts: number; onMarked(): void }) {
  const search = useLongList(
    (query, stretch) => {
      const filter = { query, view: view === "ventas" ? "todas" : view };
      return withCount(call("list_sales", { filter, stretch }), call("count_sales", { filter }));
    },
    [view],
  );
  const toDocument = view === "pendientes_doc";
  const { can } = useSession();
  const first = can("ventas.crear") && <Button onClick={() => navigate("/ventas/nueva")}>Registrar la primera</Button>;
  return (
    <SearchList
      search={search}
      placeholder="Buscar por número o cliente (VEN-12, Rojas)"
      above={
        toDocument ? (
          <ToDocument
            onMarked={() => {
              search.reload();
              onMarked();
            }}
          />
        ) : (
          view === "ventas" && drafts > 0 && <Drafts count={drafts} />
        )
      }
      label="Ventas"
      columns={SALE_COLUMNS}
      rowKey={sale => sale.uid}
      onOpen={sale => navigate(`/ventas/${sale.uid}`)}
      empty={
        view === "ventas" && !search.text ? (
          <EmptyState
            icon={ShoppingBag}
            title="Aún no tienes ventas"
            text="Anota lo que vendes y verás aquí qué te deben, qué falta entregar y cuánto ganas."
            action={first}
          />
        ) : (
          <EmptyState title={toDocument ? "Nada pendiente de documentación" : "Sin ventas en esta vista"} />
        )
      }
    />
  );
}

function ToDocument({ onMarked }: { onMarked(): void }) {
  const marks = useSession().can("ventas.documentar");
  const { data: boletas, reload } = useLoad(async () => (marks ? call("boletas_to_document") : null), [marks]);
  const [open, setOpen] = useState(false);
  return (
    <>
      <Notice
        tone="warning"
        title="Ventas que todavía no anotas como documentadas"
        actions={
          !!boletas?.count && (
            <Button size="sm" onClick={() => setOpen(true)}>
              Marcar {counted(boletas.count, "venta", "ventas")} con boleta
            </Button>
          )
        }
      >
        ORVANE no emite documentos tributarios.{" "}
        {marks
          ? "Las ventas que llevaron boleta se marcan todas juntas. Si emitiste una factura, abre la venta y usa " +
            "“Marcar como documentada” para anotar su número (opcional)."
          : "Las anota quien puede marcar ventas como documentadas, como el dueño."}
      </Notice>
      {open && boletas && (
        <DocumentBoletasDialog
          pending={boletas}
          onClose={() => setOpen(false)}
          onDone={() => {
            setOpen(false);
            reload();
            onMarked();
          }}
        />
      )}
    </>
  );
}

const Drafts = ({ count }: { count: number }) => (
  <Notice
    actions={
      <Button size="sm" variant="secondary" onClick={() => navigate("/ventas?tab=borradores")}>
        Ver borradores
      </Button>
    }
  >
    {count === 1 ? "Tienes una venta en borrador" : `Tienes ${count} ventas en borrador`}: el stock y el dinero cambian
    cuando presionas “Venta efectuada”.
  </Notice>
);

const QUOTE_COLUMNS: Column<QuoteListRow>[] = [
  { key: "number", header: "Número", width: "8rem", render: quote => <span className="mono">{quote.number}</span> },
  { key: "date", header: "Fecha", width: "7rem", render: quote => formatDate(quote.issue_date) },
  { key: "customer", header: "Cliente", render: quote => quote.customer_name },
  { key: "valid", header: "Válida hasta", width: "8rem", render: quote => formatDate(quote.valid_until) },
  { key: "status", header: "Estado", width: "12rem", render: quote => <QuoteStatusBadge status={quote.status} /> },
  { key: "total", header: "Total", width: "8rem", align: "right", render: quote => formatMoney(quote.total_minor) },
];

function Quotes() {
  const search = useLongList((query, stretch) =>
    withCount(call("list_quotes", { query, stretch }), call("count_quotes", { query })),
  );
  const first = useSession().can("ventas.crear") && (
    <Button onClick={() => navigate("/cotizaciones/nueva")}>Crear la primera</Button>
  );
  return (
    <SearchList
      search={search}
      placeholder="Buscar por número o cliente"
      label="Cotizaciones"
      columns={QUOTE_COLUMNS}
      rowKey={quote => quote.uid}
      onOpen={quote => navigate(`/cotizaciones/${quote.uid}`)}
      empty={
        search.text ? (
          <EmptyState title="Sin cotizaciones" />
        ) : (
          <EmptyState
            icon={FileText}
            title="Aún no tienes cotizaciones"
            text="Envía un precio por escrito y conviértelo en venta cuando tu cliente lo acepte."
            action={first}
          />
        )
      }
    />
  );
}
