import { useState } from "react";
import { counted } from "../../base";
import type { BusinessProfile } from "../../base/api";
import { call } from "../../core/backend";
import { Link } from "../../core/router";
import { useSession } from "../../core/session";
import { Button, FormDialog, Notice, PercentField, Segmented, useLoad } from "../../ui";

/** The rate that the business's documents use, in parts per million; null when it calculates no VAT. */
export const vatRateOf = (business: BusinessProfile | null | undefined) =>
  business?.tax_enabled ? business.tax_rate_ppm : null;

export const useVatRate = () => useVat().rate_ppm;

/** The same where a document is written, with what asks for the rate while it is missing. */
export function useVat() {
  const { data, set } = useLoad(() => call("business"), []);
  return { rate_ppm: vatRateOf(data), missing: <MissingVatRate business={data} onSaved={set} /> };
}

/** For a form that needs the rate only at times. */
export const MissingRate = () => useVat().missing;

interface MissingVatRateProps {
  business: BusinessProfile | null | undefined;
  /** What is being written has prices for a customer. */
  priced?: boolean;
  onSaved(business: BusinessProfile): void;
}

/** It is typed here, so that nothing written is left for it. */
export function MissingVatRate({ business, priced, onSaved }: MissingVatRateProps) {
  const { can } = useSession();
  const [typing, setTyping] = useState(false);
  if (!business?.tax_enabled || business.tax_rate_ppm !== null) return null;
  const mayType = can("config.editar");
  return (
    <>
      <Notice
        tone="warning"
        title="Falta tu tasa de IVA"
        actions={
          mayType && (
            <Button size="sm" variant="secondary" onClick={() => setTyping(true)}>
              Anotar la tasa
            </Button>
          )
        }
      >
        Hasta que se anote, lo que guardes aquí queda sin IVA.{" "}
        {mayType ? (
          <>
            Si tu negocio no lleva IVA, desmárcalo en <Link to="/config/negocio">Mi negocio</Link>.
          </>
        ) : (
          "Pídesela al dueño o a un administrador."
        )}
      </Notice>
      {typing && <RateDialog priced={priced} onSaved={onSaved} onClose={() => setTyping(false)} />}
    </>
  );
}

const WITH_OR_WITHOUT = [
  { value: "con", label: "Ya lo incluyen" },
  { value: "sin", label: "Se les suma" },
];

/** Asked where the first rate is given, if there are prices already: only the user knows what they mean. */
export function usePricesWithVat(asked: boolean, priced = false) {
  const [answer, setAnswer] = useState("");
  const { data } = useLoad(async () => (asked ? call("prices_without_vat") : null), [asked]);
  const noted = data
    ? [
        data.products > 0 && counted(data.products, "producto", "productos"),
        data.quotes > 0 && counted(data.quotes, "cotización", "cotizaciones"),
        data.sales > 0 && counted(data.sales, "venta en borrador", "ventas en borrador"),
        priced && "este documento",
      ].filter(Boolean)
    : [];
  return {
    unanswered: noted.length > 0 && !answer,
    prices_with_vat: answer ? answer === "con" : null,
    question: noted.length > 0 && (
      <div className="stack tight">
        <Segmented
          label={`¿Los precios que ya anotaste incluyen IVA? (${noted.join(", ")})`}
          options={WITH_OR_WITHOUT}
          value={answer}
          onChange={setAnswer}
        />
        <p className="muted small">
          {answer === "sin"
            ? "Lo que paga el cliente sube en esa tasa. En las cotizaciones que ya enviaste, lo eliges antes de vender."
            : "Si ya lo incluyen, el cliente sigue pagando lo mismo."}
        </p>
      </div>
    ),
  };
}

function RateDialog({ priced, onSaved, onClose }: Omit<MissingVatRateProps, "business"> & { onClose(): void }) {
  const [rate, setRate] = useState<number | null>(null);
  const { unanswered, prices_with_vat, question } = usePricesWithVat(true, priced);
  const save = async () => {
    const business = await call("update_business", { patch: { tax_rate_user_ppm: rate, prices_with_vat } }, null);
    onSaved(business);
    onClose();
  };
  return (
    <FormDialog
      size="sm"
      title="Tu tasa de IVA"
      action="Guardar"
      disabled={!rate || unanswered}
      onSave={save}
      onClose={onClose}
    >
      <PercentField
        label="Tasa de IVA que aplicas"
        exact
        autoFocus
        hint="Verifica la tasa vigente en el sitio oficial del SII."
        value={rate}
        onChange={setRate}
      />
      {question}
    </FormDialog>
  );
}
