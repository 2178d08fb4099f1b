import { UserPlus, UserRound } from "lucide-react";
import { useState } from "react";
import { formatRut } from "../../base";
import type { CustomerSummary } from "../../base/api";
import { call } from "../../core/backend";
import { useSession } from "../../core/session";
import { type Extra, Picker } from "../../ui";
import { CustomerEditor } from "./editor";

interface CustomerPickerProps {
  customer: Pick<CustomerSummary, "name" | "rut"> | null;
  onChange(customer: CustomerSummary | null): void;
  /** A sale may do without a customer. */
  walkIn?: boolean;
  /** A quote may name somebody who is no customer yet. */
  prospect?: string | null;
  onProspect?(name: string | null): void;
  label?: string;
  autoFocus?: boolean;
}

/** Finds a customer, or creates him without leaving the document. */
export function CustomerPicker({
  customer,
  onChange,
  walkIn,
  prospect,
  onProspect,
  label = "Cliente",
  autoFocus,
}: CustomerPickerProps) {
  const { can } = useSession();
  const [creating, setCreating] = useState<string | null>(null);

  const extras = (text: string): Extra[] => [
    ...(can("clientes.editar")
      ? [
          {
            label: (
              <>
                <UserPlus size={16} aria-hidden /> Crear cliente “{text}”
              </>
            ),
            pick: () => setCreating(text),
          },
        ]
      : []),
    ...(onProspect ? [{ label: `Cotizar a “${text}” sin crear ficha`, pick: () => onProspect(text) }] : []),
  ];
  const chosen = customer ? (
    <span className="line">
      <UserRound size={16} aria-hidden />
      <strong>{customer.name}</strong>
      {customer.rut && <span className="muted">{formatRut(customer.rut)}</span>}
    </span>
  ) : (
    prospect && (
      <span>
        {prospect} <span className="muted">(interesado sin ficha)</span>
      </span>
    )
  );

  return (
    <>
      <Picker
        label={label}
        autoFocus={autoFocus}
        placeholder={`Buscar cliente por nombre o RUT…${walkIn ? " (vacío = cliente ocasional)" : ""}`}
        search={query => call("search_customers", { query, limit: 8 })}
        itemKey={found => found.uid}
        render={found => (
          <>
            <span className="grow truncate">{found.name}</span>
            {found.rut && <span className="muted nowrap">{formatRut(found.rut)}</span>}
          </>
        )}
        onPick={found => onChange(found)}
        extras={extras}
        chosen={chosen}
        changeLabel={customer ? "Cambiar cliente" : "Cambiar"}
        onClear={() => (customer ? onChange(null) : onProspect?.(null))}
      />
      {creating !== null && (
        <CustomerEditor
          name={creating}
          onClose={() => setCreating(null)}
          onSaved={created => {
            setCreating(null);
            onChange(created);
          }}
        />
      )}
    </>
  );
}
