import { useState } from "react";
import { formatRut } from "../../base";
import type { SupplierSummary } from "../../base/api";
import { call } from "../../core/backend";
import { FormPanel, TextField, useToast, WholeField } from "../../ui";

interface SupplierEditorProps {
  /** Left out for a new one, which may begin with a name typed elsewhere. */
  supplier?: SupplierSummary;
  name?: string;
  onSaved(supplier: SupplierSummary): void;
  onClose(): void;
}

export function SupplierEditor({ supplier, name = "", onSaved, onClose }: SupplierEditorProps) {
  const [form, setForm] = useState({
    name: supplier?.name ?? name,
    rut: supplier?.rut ? formatRut(supplier.rut) : "",
    email: supplier?.email ?? "",
    phone: supplier?.phone ?? "",
  });
  const [terms, setTerms] = useState<number | null>(supplier?.payment_terms_days ?? 0);
  const toast = useToast();
  const field = (key: keyof typeof form, label: string) => ({
    label,
    value: form[key],
    onChange: (text: string) => setForm({ ...form, [key]: text }),
  });

  async function save() {
    const input = { ...form, payment_terms_days: terms ?? 0 };
    const saved = supplier
      ? await call("update_supplier", { uid: supplier.uid, input })
      : await call("add_supplier", { input });
    toast("success", supplier ? "Proveedor actualizado." : `Proveedor ${saved.name} agregado.`);
    onSaved(saved);
  }

  return (
    <FormPanel
      title={supplier ? "Editar proveedor" : "Nuevo proveedor"}
      subtitle="Solo el nombre es obligatorio."
      action={supplier ? "Guardar cambios" : "Guardar proveedor"}
      disabled={!form.name.trim()}
      onSave={save}
      onClose={onClose}
    >
      <TextField autoFocus required {...field("name", "Nombre o razón social")} />
      <div className="columns">
        <TextField
          optional
          placeholder="76.123.456-0"
          hint="Se valida el dígito verificador."
          {...field("rut", "RUT")}
        />
        <TextField optional {...field("email", "Correo")} />
        <TextField optional {...field("phone", "Teléfono")} />
        <WholeField
          label="Plazo de pago habitual"
          suffix="días"
          hint="0 = pagas al contado. Se usa para calcular el vencimiento de sus facturas."
          value={terms}
          onChange={setTerms}
        />
      </div>
    </FormPanel>
  );
}
