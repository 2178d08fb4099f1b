import { Plus } from "lucide-react";
import { formatDays } from "../../base";
import type { SupplierSummary } from "../../base/api";
import { call } from "../../core/backend";
import { useSession } from "../../core/session";
import { PartyName, PartyPicker } from "../customers/party-picker";
import { SupplierEditor } from "./supplier-editor";

interface SupplierPickerProps {
  supplier: (Pick<SupplierSummary, "name"> & Partial<SupplierSummary>) | null;
  onChange(supplier: SupplierSummary | null): void;
  label?: string;
  className?: string;
  optional?: boolean;
  autoFocus?: boolean;
}

const CREATE = (
  <>
    <Plus size={16} aria-hidden /> Crear proveedor
  </>
);

export function SupplierPicker({ supplier, onChange, label = "Proveedor", ...field }: SupplierPickerProps) {
  const { can } = useSession();
  const chosen = supplier && (
    <span className="line">
      <PartyName {...supplier} />
      {!!supplier.payment_terms_days && (
        <span className="muted">· paga a {formatDays(supplier.payment_terms_days)}</span>
      )}
    </span>
  );
  return (
    <PartyPicker<SupplierSummary>
      {...field}
      label={label}
      placeholder="Buscar proveedor por nombre o RUT…"
      search={query => call("search_suppliers", { query })}
      onPick={onChange}
      create={can("proveedores.editar") && CREATE}
      Editor={SupplierEditor}
      chosen={chosen}
      changeLabel="Cambiar proveedor"
      onClear={() => onChange(null)}
    />
  );
}
