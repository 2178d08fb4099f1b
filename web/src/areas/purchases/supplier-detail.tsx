import { Pencil, ReceiptText, ShoppingCart } from "lucide-react";
import { useState } from "react";
import { formatDate, formatMoney, formatRut, plural } from "../../base";
import type { SupplierDetail as Supplier } from "../../base/api";
import { call } from "../../core/backend";
import { navigate } from "../../core/router";
import { useSession } from "../../core/session";
import { Button, DetailList, Drawer, Loaded, Row, StatTile, useLoad } from "../../ui";
import { AttachmentsPanel } from "../documents/attach";
import { SupplierEditor } from "../suppliers/supplier-editor";
import { documentName, OrderStatusBadge, PurchaseDocBadge, termsText } from "./badges";

interface SupplierDetailProps {
  uid: string;
  onChanged(): void;
  onClose(): void;
}

export function SupplierDetail({ uid, onChanged, onClose }: SupplierDetailProps) {
  const { can } = useSession();
  const loading = useLoad(() => call("supplier", { uid }), [uid]);
  const [editing, setEditing] = useState(false);
  const supplier = loading.data;

  if (editing && supplier) {
    const saved = () => {
      setEditing(false);
      loading.reload();
      onChanged();
    };
    return <SupplierEditor supplier={supplier} onSaved={saved} onClose={() => setEditing(false)} />;
  }
  const actions = (
    <>
      {can("proveedores.editar") && (
        <Button variant="ghost" icon={Pencil} onClick={() => setEditing(true)}>
          Editar
        </Button>
      )}
      {can("compras.crear") && (
        <>
          <Button
            variant="secondary"
            icon={ReceiptText}
            onClick={() => navigate(`/compras/doc/nueva?proveedor=${uid}`)}
          >
            Registrar documento
          </Button>
          <Button icon={ShoppingCart} onClick={() => navigate(`/compras/oc/nueva?proveedor=${uid}`)}>
            Orden de compra
          </Button>
        </>
      )}
    </>
  );
  return (
    <Drawer
      width={640}
      reading={loading.loading}
      title={supplier?.name ?? "Proveedor"}
      subtitle={supplier?.rut && `RUT ${formatRut(supplier.rut)}`}
      footer={supplier && actions}
      onClose={onClose}
    >
      <Loaded from={loading}>{supplier => <Content supplier={supplier} />}</Loaded>
    </Drawer>
  );
}

function Content({ supplier }: { supplier: Supplier }) {
  const { can } = useSession();
  const { purchases, orders, purchases_count, payable_minor } = supplier;
  const sees = can("compras.ver");
  return (
    <div className="stack loose">
      {sees && (
        <div className="tiles">
          <StatTile
            label="Compras"
            value={formatMoney(supplier.purchased_minor)}
            hint={plural(purchases_count, "documento", "documentos")}
          />
          <StatTile
            label="Dinero que le debes"
            value={formatMoney(payable_minor)}
            tone={payable_minor > 0 ? "warning" : undefined}
          />
        </div>
      )}
      <DetailList
        items={[
          { label: "Plazo de pago", value: termsText(supplier.payment_terms_days) },
          sees && { label: "Última compra", value: formatDate(supplier.last_purchase_date) },
          { label: "Correo", value: supplier.email ?? "—" },
          { label: "Teléfono", value: supplier.phone ?? "—" },
        ]}
      />
      <AttachmentsPanel entity="proveedor" uid={supplier.uid} />
      {sees && (
        <section className="stack tight">
          <h3>Últimos documentos</h3>
          {purchases.length === 0 && <p className="muted">Sin documentos de compra todavía.</p>}
          <div>
            {purchases.map(document => (
              <Row key={document.uid} onClick={() => navigate(`/compras/doc/${document.uid}`)}>
                <span className="mono">{document.number}</span>
                <span className="muted grow breaks">{documentName(document)}</span>
                <PurchaseDocBadge document={document} />
                <span>{formatMoney(document.total_minor)}</span>
              </Row>
            ))}
          </div>
        </section>
      )}
      {orders.length > 0 && (
        <section className="stack tight">
          <h3>Órdenes de compra</h3>
          <div>
            {orders.map(order => (
              <Row key={order.uid} onClick={() => navigate(`/compras/oc/${order.uid}`)}>
                <span className="mono">{order.number}</span>
                <span className="muted grow">{formatDate(order.issue_date)}</span>
                <OrderStatusBadge status={order.status} />
                <span>{formatMoney(order.total_minor)}</span>
              </Row>
            ))}
          </div>
        </section>
      )}
    </div>
  );
}
