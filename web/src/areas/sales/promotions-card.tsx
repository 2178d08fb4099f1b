import { formatMoney } from "../../base";
import type { CustomerSummary } from "../../base/api";
import { Button, Card, Notice, useToast, writes } from "../../ui";
import { applyPromotions, type Promotion, promoted } from "../promotions/promotions";
import type { Line } from "./draft";
import type { Products } from "./stock";
import "../promotions/promotions.css";

interface PromotionsCardProps {
  promotions: readonly Promotion[];
  lines: Line[];
  customer: CustomerSummary | null;
  products: Products;
  onChange(lines: Line[]): void;
}

/** The promotions that fit what is being sold, to apply them as discounts of its lines. */
export function PromotionsCard({ promotions, lines, customer, products, onChange }: PromotionsCardProps) {
  const toast = useToast();

  const { lines: won, applied, total_saving_minor } = applyPromotions(promotions, lines, customer);
  if (!applied.length) return null;

  const saving = formatMoney(total_saving_minor);
  const done = lines.every((line, index) => !won[index] || won[index].discount_ppm === line.discount_ppm);
  const belowCost = lines.filter((line, index) => {
    const cost = products.get(line.product_uid ?? "")?.cost_e4;
    return (
      won[index] && cost !== undefined && line.unit_price_minor * (1_000_000 - won[index].discount_ppm) < cost * 100
    );
  });
  const apply = () => {
    onChange(lines.map((line, index) => (won[index] ? promoted(line, won[index].discount_ppm) : line)));
    toast("success", `Promociones aplicadas: ahorro ${saving} sin IVA.`);
  };
  return (
    <Card title="Promociones" subtitle={done ? "Aplicadas como descuento en cada línea." : "Calzan con esta venta."}>
      <div className="stack tight">
        {applied.map(promotion => (
          <div key={promotion.uid} className="line">
            <span className="grow">
              {promotion.name}
              <br />
              <small className="muted">{promotion.detail}</small>
            </span>
            <span className="nowrap">−{formatMoney(promotion.saving_minor)}</span>
          </div>
        ))}
        {done ? (
          <p className="text-success">Ahorro {saving} (sin IVA)</p>
        ) : (
          <Button variant="secondary" className="apply-promotions" onClick={writes(apply)}>
            Aplicar promociones <span className="nowrap">(−{saving})</span>
          </Button>
        )}
        {belowCost.length > 0 && (
          <Notice tone="warning">
            Con el descuento, {belowCost.map(line => line.description).join(", ")} queda bajo el costo.
          </Notice>
        )}
      </div>
    </Card>
  );
}
