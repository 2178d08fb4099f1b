import { useState } from "react";
import type { ProductInventory, ProductSummary, ReorderView } from "../../base/api";
import { call } from "../../core/backend";
import { useSession } from "../../core/session";
import { type NumberFieldProps, QtyField, SettingsSection, useToast, WholeField } from "../../ui";

const DaysField = (props: NumberFieldProps) => <WholeField suffix="días" {...props} />;

interface ReorderSettingsProps {
  product: ProductSummary;
  settings: ReorderView;
  onSaved(answer: ProductInventory): void;
}

export function ReorderSettings({ product, settings, onSaved }: ReorderSettingsProps) {
  const toast = useToast();
  const disabled = !useSession().can("inventario.ajustar");
  const [min, setMin] = useState(product.min_milli || null);
  const [lead, setLead] = useState<number | null>(settings.lead_time_days);
  const [safety, setSafety] = useState<number | null>(settings.safety_days);
  const [target, setTarget] = useState<number | null>(settings.target_coverage_days);
  const [excess, setExcess] = useState<number | null>(settings.excess_coverage_days);

  const save = async () => {
    const input = {
      min_milli: min ?? 0,
      lead_time_days: lead,
      safety_days: safety ?? 0,
      target_coverage_days: target ?? 0,
      excess_coverage_days: excess || 1,
    };
    onSaved(await call("update_reorder_settings", { uid: product.uid, input }));
    toast("success", "Parámetros guardados.");
  };
  return (
    <SettingsSection
      title="Reposición"
      subtitle="Con estos datos ORVANE calcula cuándo y cuánto comprar."
      action="Guardar"
      onSave={disabled ? undefined : save}
    >
      <QtyField
        label="Stock mínimo"
        suffix={product.unit}
        hint="Bajo esta cantidad se marca “Bajo el mínimo”."
        value={min}
        onChange={setMin}
        disabled={disabled}
      />
      <DaysField
        label="Plazo del proveedor"
        hint="Días desde que pides hasta que llega (vacío = 7)."
        value={lead}
        onChange={setLead}
        disabled={disabled}
      />
      <DaysField label="Seguridad" value={safety} onChange={setSafety} disabled={disabled} />
      <DaysField label="Cobertura objetivo" value={target} onChange={setTarget} disabled={disabled} />
      <DaysField
        label="Exceso sobre"
        hint="Más días de cobertura que esto se considera exceso."
        value={excess}
        onChange={setExcess}
        disabled={disabled}
      />
    </SettingsSection>
  );
}
