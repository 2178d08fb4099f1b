import { useState } from "react";
import type { AlertSettings } from "../../base/api";
import { ALERT_KINDS } from "../../base/tables";
import { call } from "../../core/backend";
import { useSession } from "../../core/session";
import { useUnsaved } from "../../core/unsaved";
import { Card, Checkbox, Loaded, SettingsSection, useLoad, useToast, WholeField } from "../../ui";
import "./reports.css";

const THRESHOLDS = [
  {
    field: "idle_days",
    label: "Producto detenido después de",
    suffix: "días",
    hint: "Sin ventas y con stock (entre 15 y 730).",
  },
  { field: "due_soon_days", label: "Avisar pagos con", suffix: "días de anticipación", hint: "Entre 1 y 60." },
  {
    field: "price_rise_pct",
    label: "Avisar alzas de precio desde",
    suffix: "%",
    hint: "Comparando la última compra con la anterior.",
  },
  { field: "low_margin_pct", label: "Margen bajo si deja menos de", suffix: "%", hint: "Margen sobre la venta neta." },
] as const;

export default function AlertSettingsPage() {
  const stored = useLoad(() => call("alert_settings"), []);
  return <Loaded from={stored}>{settings => <AlertRules stored={settings} onSaved={stored.set} />}</Loaded>;
}

function AlertRules({ stored, onSaved }: { stored: AlertSettings; onSaved(settings: AlertSettings): void }) {
  const mayEdit = useSession().can("config.editar");
  const toast = useToast();
  const [changes, setChanges] = useState<Partial<AlertSettings>>({});
  const settings = { ...stored, ...changes };
  useUnsaved(Object.keys(changes).length > 0);

  const switchKind = (kind: string, on: boolean) =>
    setChanges({
      ...changes,
      disabled: on ? settings.disabled.filter(off => off !== kind) : [...settings.disabled, kind],
    });
  async function save() {
    onSaved(await call("update_alert_settings", { settings }));
    setChanges({});
    toast("success", "Reglas de alertas guardadas.");
  }
  return (
    <div className="stack">
      <Card
        title="Qué avisos ver"
        subtitle={
          "Aparecen en el Inicio y en la campana. Cada aviso explica por qué aparece y lleva al detalle. " +
          "Cada usuario solo ve lo que sus permisos le permiten."
        }
      >
        <div className="in-pairs">
          {ALERT_KINDS.map(({ kind, label, hint }) => (
            <Checkbox
              key={kind}
              label={label}
              hint={hint}
              disabled={!mayEdit}
              value={!settings.disabled.includes(kind)}
              onChange={on => switchKind(kind, on)}
            />
          ))}
        </div>
      </Card>
      <SettingsSection title="Umbrales" action="Guardar reglas" onSave={mayEdit ? save : undefined}>
        <div className="in-pairs">
          {THRESHOLDS.map(({ field, ...texts }) => (
            <WholeField
              key={field}
              {...texts}
              disabled={!mayEdit}
              value={settings[field]}
              onChange={value => setChanges({ ...changes, [field]: value ?? 0 })}
            />
          ))}
        </div>
        {!mayEdit && <p className="muted">Solo el dueño o un administrador cambia estas reglas.</p>}
      </SettingsSection>
    </div>
  );
}
