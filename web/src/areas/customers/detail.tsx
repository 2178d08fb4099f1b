import { FileText, Pencil, ShoppingCart } from "lucide-react";
import { useState } from "react";
import { formatDate, formatDays, formatMoney, formatRut, joined, plural } from "../../base";
import type { CustomerCard } from "../../base/api";
import { call } from "../../core/backend";
import { usePrefs } from "../../core/prefs";
import { navigate } from "../../core/router";
import { useSession } from "../../core/session";
import { Badge, Button, DetailList, Drawer, Loaded, Row, StatTile, useLoad, whenLeaving } from "../../ui";
import { AttachmentsPanel } from "../documents/attach";
import { CustomerCreditPanel } from "./credit";
import { CustomerEditor } from "./editor";
import { SaleStatusBadges } from "./sale-badges";

interface CustomerDetailProps {
  uid: string;
  onChanged(): void;
  onClose(): void;
}

export function CustomerDetail({ uid, onChanged, onClose }: CustomerDetailProps) {
  const { can } = useSession();
  const [attached, setAttached] = useState(0); // files of credit documents are the customer's documents too
  const card = useLoad(() => call("customer", { uid }), [uid]);
  const [editing, setEditing] = useState(false);
  const customer = card.data;

  if (editing && customer) {
    const saved = () => {
      setEditing(false);
      card.reload();
      onChanged();
    };
    return <CustomerEditor customer={customer} onSaved={saved} onClose={() => setEditing(false)} />;
  }
  return (
    <Drawer
      width={640}
      reading={card.loading}
      title={
        customer ? (
          <>
            {customer.name} {customer.preferred && <Badge tone="accent">Preferencial</Badge>}
          </>
        ) : (
          "Cliente"
        )
      }
      subtitle={customer?.rut && `RUT ${formatRut(customer.rut)}`}
      footer={customer && <Actions uid={uid} onEdit={() => whenLeaving(() => setEditing(true))} />}
      onClose={onClose}
    >
      {/* Its parts ask at the same moment, so the panel is whole at once. */}
      <div className="stack loose">
        <Loaded from={card}>{customer => <Facts customer={customer} />}</Loaded>
        {can("ventas.ver") && (
          <CustomerCreditPanel
            uid={uid}
            company={customer?.kind === "empresa"}
            onAttached={() => setAttached(attached + 1)}
          />
        )}
        <AttachmentsPanel key={attached} entity="cliente" uid={uid} />
        {customer && can("ventas.ver") && <RecentSales sales={customer.recent} />}
      </div>
    </Drawer>
  );
}

function Actions({ uid, onEdit }: { uid: string; onEdit(): void }) {
  const { can } = useSession();
  return (
    <>
      {can("clientes.editar") && (
        <Button variant="ghost" icon={Pencil} onClick={onEdit}>
          Editar
        </Button>
      )}
      {can("ventas.crear") && (
        <>
          <Button variant="secondary" icon={FileText} onClick={() => navigate(`/cotizaciones/nueva?cliente=${uid}`)}>
            Cotizar
          </Button>
          <Button icon={ShoppingCart} onClick={() => navigate(`/ventas/nueva?cliente=${uid}`)}>
            Vender
          </Button>
        </>
      )}
    </>
  );
}

function Facts({ customer }: { customer: CustomerCard }) {
  const { can } = useSession();
  const { term } = usePrefs();
  const terms = customer.payment_terms_days ? `Crédito ${formatDays(customer.payment_terms_days)}` : "Crédito";
  return (
    <>
      {can("ventas.ver") && (
        <div className="tiles">
          <StatTile
            label="Compras"
            value={formatMoney(customer.revenue_minor)}
            hint={plural(customer.sales_count, "venta", "ventas")}
          />
          <StatTile
            label={term("por_cobrar")}
            value={formatMoney(customer.receivable_minor)}
            tone={customer.receivable_minor > 0 ? "warning" : undefined}
          />
          <StatTile label="Última compra" value={formatDate(customer.last_sale_date)} />
          <StatTile
            label="Compra cada"
            value={customer.avg_days_between === null ? "—" : formatDays(customer.avg_days_between)}
            hint="Promedio entre compras"
          />
        </div>
      )}
      <DetailList
        items={[
          !!customer.trade_name && { label: "Nombre de fantasía", value: customer.trade_name },
          { label: "Giro", value: customer.business_activity ?? "—" },
          {
            label: "Dirección",
            value: joined(", ", customer.address, customer.commune, customer.city, customer.region) || "—",
          },
          { label: "Teléfono", value: customer.phone ?? "—" },
          { label: "Correo", value: customer.email ?? "—" },
          !!customer.invoice_email && { label: "Correo para facturas", value: customer.invoice_email },
          !!customer.contact_name && { label: "Contacto", value: customer.contact_name },
          { label: "Condición de pago", value: customer.credit_enabled ? terms : "Contado" },
          !!customer.notes && { label: "Notas", value: <span className="keep-lines">{customer.notes}</span> },
        ]}
      />
    </>
  );
}

const RecentSales = ({ sales }: { sales: CustomerCard["recent"] }) => (
  <section className="stack tight">
    <h3>Últimas ventas</h3>
    {sales.length === 0 && <p className="muted">Sin ventas todavía.</p>}
    <div>
      {sales.map(sale => (
        <Row key={sale.uid} onClick={() => navigate(`/ventas/${sale.uid}`)}>
          <span className="mono">{sale.number}</span>
          <span className="muted">{formatDate(sale.issue_date)}</span>
          <SaleStatusBadges sale={sale} compact />
          <span className="push">{formatMoney(sale.total_minor)}</span>
        </Row>
      ))}
    </div>
  </section>
);
