import { UserPlus, UserRound } from "lucide-react";
import type { CustomerSummary } from "../../base/api";
import { call } from "../../core/backend";
import { useSession } from "../../core/session";
import { CustomerEditor } from "./editor";
import { PartyName, PartyPicker } from "./party-picker";

interface CustomerPickerProps {
  customer: Pick<CustomerSummary, "name" | "rut"> | null;
  onChange(customer: CustomerSummary | null): void;
  /** A sale may do without a customer. */
  walkIn?: boolean;
  /** A quote may name somebody who is no customer yet. */
  prospect?: string | null;
  onProspect?(name: string | null): void;

  autoFocus?: boolean;
}

const CREATE = (
  <>
    <UserPlus size={16} aria-hidden /> Crear cliente
  </>
);

export function CustomerPicker({ customer, onChange, walkIn, prospect, onProspect, autoFocus }: CustomerPickerProps) {
  const { can } = useSession();
  const chosen = customer ? (
    <span className="line unbroken">
      <UserRound size={16} aria-hidden />
      <span className="line">
        <PartyName {...customer} />
      </span>
    </span>
  ) : (
    prospect && (
      <span>
        {prospect} <span className="muted">(interesado sin ficha)</span>
      </span>
    )
  );

  return (
    <PartyPicker<CustomerSummary>
      label="Cliente"
      autoFocus={autoFocus}
      placeholder={`Buscar cliente por nombre o RUT…${walkIn ? " (vacío = cliente ocasional)" : ""}`}
      search={query => call("search_customers", { query, limit: 8 })}
      onPick={onChange}
      create={can("clientes.editar") && CREATE}
      Editor={CustomerEditor}
      extras={onProspect && (text => [{ label: `Cotizar a “${text}” sin crear ficha`, pick: () => onProspect(text) }])}
      chosen={chosen}
      changeLabel={customer ? "Cambiar cliente" : "Cambiar"}
      onClear={() => (customer ? onChange(null) : onProspect?.(null))}
    />
  );
}
