import { Boxes, Pencil } from "lucide-react";
import { formatDate, formatMoney, formatQty } from "../../base";
import type { ProductSummary } from "../../base/api";
import { call } from "../../core/backend";
import { navigate } from "../../core/router";
import { useSession } from "../../core/session";
import { Badge, Button, DetailList, Drawer, Row, useLoad } from "../../ui";
import { policyOf } from "./choices";
import { formatRatio, grossFromNet, marginOnPrice, markupOnCost, pesosOf } from "./pricing";

interface ProductDetailProps {
  product: ProductSummary;
  rate: number | null;
  onEdit(): void;
  onClose(): void;
}

export function ProductDetail({ product, rate, onEdit, onClose }: ProductDetailProps) {
  const { can } = useSession();
  const { price_minor: price, unit } = product;
  const cost = product.cost_e4 / 10_000;
  const goods = product.kind === "producto";
  const profitable = can("costos.ver") && cost > 0 && price > 0;
  return (
    <Drawer
      title={product.name}
      subtitle={product.sku}
      onClose={onClose}
      footer={
        <>
          {goods && can("inventario.ver") && (
            <Button variant="secondary" icon={Boxes} onClick={() => navigate(`/inventario/producto/${product.uid}`)}>
              Ver kárdex, bodegas y reposición
            </Button>
          )}
          {can("productos.editar") && (
            <Button icon={Pencil} onClick={onEdit}>
              Editar producto
            </Button>
          )}
        </>
      }
    >
      <div className="stack loose">
        <DetailList
          items={[
            { label: "Tipo", value: goods ? "Producto" : "Servicio" },
            {
              label: product.extra_categories.length ? "Categorías" : "Categoría",
              value: <Categories product={product} />,
            },
            { label: "Unidad", value: unit },
            { label: rate === null ? "Precio de venta" : "Precio de venta neto", value: formatMoney(price) },
            rate !== null && {
              label: "Precio con IVA",
              value: product.taxable ? formatMoney(grossFromNet(price, rate)) : `${formatMoney(price)} (exento)`,
            },
            can("costos.ver") && { label: "Costo promedio", value: formatMoney(pesosOf(product.cost_e4)) },
            profitable && { label: "Margen sobre la venta", value: formatRatio(marginOnPrice(price, cost), 2) },
            profitable && {
              label: "Ganancia sobre el costo",
              value:
                `${formatRatio(markupOnCost(price, cost), 2)} · ` +
                `${formatMoney(price - pesosOf(product.cost_e4))} por ${unit}`,
            },
            goods && { label: "Stock disponible", value: `${formatQty(product.on_hand_milli)} ${unit}` },
            goods && { label: "Stock mínimo", value: `${formatQty(product.min_milli)} ${unit}` },
            goods && { label: "Si no hay stock", value: policyOf(product.stock_policy).label },
          ]}
        />
        {can("compras.ver") && <PriceHistory uid={product.uid} />}
      </div>
    </Drawer>
  );
}

const Categories = ({ product }: { product: ProductSummary }) =>
  product.category || product.extra_categories.length ? (
    <span className="line">
      {product.category && <Badge tone="accent">{product.category}</Badge>}
      {product.extra_categories.map(name => (
        <Badge key={name}>{name}</Badge>
      ))}
    </span>
  ) : (
    "Sin categoría"
  );

function PriceHistory({ uid }: { uid: string }) {
  const { data, error } = useLoad(() => call("price_history", { productUid: uid }), [uid]);
  const entries = error ? [] : data;
  return (
    entries && (
      <section className="stack tight">
        <h3>Precios de compra</h3>
        {entries.length === 0 && <p className="muted">Aún no hay facturas de compra de este producto.</p>}
        <div>
          {entries.slice(0, 8).map((entry, index) => (
            <Row key={index}>
              <span className="muted nowrap">{formatDate(entry.date)}</span>
              <span className="grow breaks">{entry.supplier_name}</span>
              <span className="muted nowrap">{entry.document}</span>
              <strong className="nowrap">{formatMoney(entry.unit_price_minor)}</strong>
            </Row>
          ))}
        </div>
      </section>
    )
  );
}
