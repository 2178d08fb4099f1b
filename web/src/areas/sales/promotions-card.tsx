import { useRef } from "react";
import { documentTotals, formatMoney } from "../../base";
import type { CustomerSummary } from "../../base/api";
import { Button, Card, Notice, useQuestion, useToast, writes } from "../../ui";
import { isBelowCost, type Products } from "../catalog/document-lines";
import { applyPromotions, type Promotion, promoted } from "../promotions/promotions";
import type { Line } from "./draft";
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

  const { lines: won, applied, total_saving_minor, withVat } = applyPromotions(promotions, lines, customer);
  if (!applied.length) return null;

  const saving = formatMoney(total_saving_minor);
  const vat = withVat ? "con IVA" : "sin IVA";
  const done = lines.every((line, index) => !won[index] || won[index].discount_ppm === line.discount_ppm);
  const belowCost = lines.filter((line, index) => won[index] && isBelowCost({ ...line, ...won[index] }, products));
  const apply = () => {
    onChange(lines.map((line, index) => (won[index] ? promoted(line, won[index].discount_ppm) : line)));
    toast("success", `Promociones aplicadas: ahorro ${saving} ${vat}.`);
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
          <p className="text-success">
            Ahorro {saving} ({vat})
          </p>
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

/** Whoever saves without looking at the card is asked once whether its promotions count. */
export function useMissedPromotions(promotions: readonly Promotion[], rate_ppm: number | null) {
  const { ask, dialog } = useQuestion();
  const declined = useRef("");

  /** The lines to save. */
  async function settle(lines: Line[], customer: CustomerSummary | null) {
    const { lines: won, applied } = applyPromotions(promotions, lines, customer);
    const better = lines.map((line, index) => {
      const offer = won[index];
      return offer && offer.discount_ppm > line.discount_ppm ? promoted(line, offer.discount_ppm) : line;
    });
    const missed = new Set(won.flatMap((offer, index) => (better[index] !== lines[index] ? offer!.promo_uid : [])));
    const names = applied.flatMap(({ uid, name }) => (missed.has(uid) ? name : [])).join(", ");
    const [before, after] = [lines, better].map(some => documentTotals(some, rate_ppm).total_minor) as [number, number];
    if (after >= before || names === declined.current) return lines;
    const action = "Aplicar y guardar";
    const further = "Guardar sin aplicar";
    const text = (
      <>
        <p>
          Calzan y no están aplicadas: <strong>{names}</strong>.
        </p>
        <p>
          Con ellas el total es {formatMoney(after)}; sin ellas, {formatMoney(before)}.
        </p>
      </>
    );
    const clicked = await ask({ title: "¿Aplicar las promociones?", action, further, proposed: true, text });
    if (clicked === null) throw new Error("Aún no se guarda: revisa las promociones.");
    if (clicked === action) return better;
    declined.current = names;
    return lines;
  }
  return { settle, dialog };
}
