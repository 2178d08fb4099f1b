import { Plus } from "lucide-react";
import { useState } from "react";
import { formatDays, formatRut } from "../../base";
import type { SupplierSummary } from "../../base/api";
import { call } from "../../core/backend";
import { useSession } from "../../core/session";
import { Picker } from "../../ui";
import { SupplierEditor } from "./supplier-editor";

interface SupplierPickerProps {
  supplier: (Pick<SupplierSummary, "name"> & Partial<SupplierSummary>) | null;
  onChange(supplier: SupplierSummary | null): void;
  label?: string;
  optional?: boolean;
  autoFocus?: boolean;
}

/** Finds a supplier, or creates it without leaving the document. */
export function SupplierPicker({ supplier, onChange, label = "Proveedor", optional, autoFocus }: SupplierPickerProps) {
  const { can } = useSession();
  const [creating, setCreating] = useState<string | null>(null);
  const create = (text: string) => ({
    label: (
      <>
        <Plus size={16} aria-hidden /> Crear proveedor “{text}”
      </>
    ),
    pick: () => setCreating(text),
  });

  return (
    <>
      <Picker
        label={label}
        optional={optional}
        autoFocus={autoFocus}
        placeholder="Buscar proveedor por nombre o RUT…"
        search={query => call("search_suppliers", { query })}
        itemKey={found => found.uid}
        render={found => (
          <>
            <span className="grow truncate">{found.name}</span>
            {found.rut && <span className="muted nowrap">{formatRut(found.rut)}</span>}
          </>
        )}
        onPick={found => onChange(found)}
        extras={text => (can("proveedores.editar") ? [create(text)] : [])}
        chosen={
          supplier && (
            <span className="line">
              <strong>{supplier.name}</strong>
              {supplier.rut && <span className="muted">{formatRut(supplier.rut)}</span>}
              {!!supplier.payment_terms_days && (
                <span className="muted">· paga a {formatDays(supplier.payment_terms_days)}</span>
              )}
            </span>
          )
        }
        changeLabel="Cambiar proveedor"
        onClear={() => onChange(null)}
      />
      {creating !== null && (
        <SupplierEditor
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
