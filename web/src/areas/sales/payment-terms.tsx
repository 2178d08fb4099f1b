import { Banknote, CalendarClock, CreditCard, Landmark, ScrollText } from "lucide-react";
import { addDays, choices, daysBetween, formatDate, formatDays, todayIso } from "../../base";
import { Card, DateField, field, Notice, Segmented, SuggestionField, TextField, WholeField } from "../../ui";
import { useCreditWarning } from "./credit";
import type { Terms } from "./draft";

const FORMS = [
  { value: "efectivo", label: "Efectivo", icon: Banknote },
  { value: "tarjeta", label: "Tarjeta", icon: CreditCard },
  { value: "transferencia", label: "Transferencia", icon: Landmark },
  { value: "credito", label: "Crédito", icon: CalendarClock },
  { value: "cheque", label: "Cheque", icon: ScrollText },
];
const QUICK_DAYS = ["15", "30", "45", "60", "90"].map(value => ({ value, label: `${value} días` }));
const BANKS = [
  "Banco de Chile",
  "BancoEstado",
  "Banco Santander",
  "BCI",
  "Scotiabank",
  "Itaú",
  "Banco BICE",
  "Banco Security",
  "Banco Falabella",
  "Banco Ripley",
  "Banco Consorcio",
  "Banco Internacional",
  "Coopeuch",
  "MACH",
  "Tenpo",
  "Mercado Pago",
];

interface PaymentTermsProps {
  terms: Terms;
  onChange(change: Partial<Terms>): void;
  issueDate: string | null;
  customerUid: string | null;
  total: number;
}

export function PaymentTermsCard({ terms, onChange, ...rest }: PaymentTermsProps) {
  const { payment } = terms;
  const choose = (payment: string) =>
    onChange(payment === "credito" && !terms.credit_days ? { payment, credit_days: 30, due_date: null } : { payment });
  const operation = (label: string) => <TextField label={label} optional {...field(terms, onChange, "operation")} />;
  return (
    <Card title="Forma de pago" subtitle="Se usa al marcar la venta como efectuada y aparece en el documento.">
      <div className="stack">
        <Segmented
          label="Forma de pago"
          bare
          options={FORMS}
          value={payment}
          onChange={choose}
          onClear={() => onChange({ payment: "" })}
        />
        {payment === "tarjeta" && (
          <div className="columns">
            <Segmented
              label="Tipo de tarjeta"
              value={terms.card ?? "debito"}
              onChange={card => onChange({ card })}
              options={choices({ debito: "Débito", credito: "Crédito" })}
            />
            {operation("N.º de operación o voucher")}
          </div>
        )}
        {(payment === "transferencia" || payment === "cheque") && (
          <div className="columns">
            <SuggestionField label="Banco" optional suggestions={BANKS} {...field(terms, onChange, "bank")} />
            {payment === "transferencia" && (
              <DateField label="Fecha de la transferencia" optional {...field(terms, onChange, "transfer_date")} />
            )}
            {operation(payment === "cheque" ? "N.º de cheque" : "N.º de operación")}
          </div>
        )}
        {payment === "credito" && <CreditTerms terms={terms} onChange={onChange} {...rest} />}
      </div>
    </Card>
  );
}

function CreditTerms({ terms, onChange, issueDate, customerUid, total }: PaymentTermsProps) {
  const warning = useCreditWarning(customerUid, total, true);
  const from = issueDate ?? todayIso();
  const days = terms.credit_days === null ? "" : String(terms.credit_days);
  const quick = !terms.due_date && QUICK_DAYS.some(option => option.value === days);
  const setDays = (days: number | null) => onChange({ credit_days: days || null, due_date: null });
  const setDue = (due: string | null) =>
    onChange({ due_date: due, credit_days: due ? Math.max(1, daysBetween(from, due)) : terms.credit_days });
  return (
    <>
      <div className="sale-credit">
        <Segmented
          label="Días de crédito"
          options={QUICK_DAYS}
          value={quick ? days : ""}
          onChange={days => setDays(Number(days))}
        />
        <WholeField
          className="sale-days"
          label="Otros días"
          placeholder="Otro"
          suffix="días"
          maxLength={4}
          value={quick ? null : terms.credit_days}
          onChange={setDays}
        />
        <DateField
          label="Vence el"
          ahead
          min={from}
          hint={`${formatDays(terms.credit_days ?? 30)} desde el ${formatDate(from)}`}
          value={terms.due_date ?? addDays(from, terms.credit_days ?? 30)}
          onChange={setDue}
        />
      </div>
      {!customerUid && (
        <Notice tone="warning">Para vender a crédito elige un cliente: necesitamos saber quién te debe.</Notice>
      )}
      {warning && <Notice tone="warning">{warning}</Notice>}
    </>
  );
}
