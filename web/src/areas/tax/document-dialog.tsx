import type { PurchaseKind, TaxDirection } from "../../base/api";
import { call } from "../../core/backend";
import {
  Checkbox,
  DateField,
  FormDialog,
  field,
  figure,
  MoneyField,
  SelectField,
  TextField,
  useFields,
  WholeField,
} from "../../ui";
import type { Month } from "./drafts";
import { documentTypeName } from "./f29";
import { KIND_OPTIONS, SIDES } from "./labels";

const blank = (direction: TaxDirection) => ({
  sii_type: SIDES[direction].usualType,
  doc_count: 1 as number | null,
  folio: "",
  issue_date: null as string | null,
  counterpart_name: "",
  counterpart_rut: "",
  net_minor: 0,
  exempt_minor: 0,
  tax_minor: 0,
  purchase_kind: (direction === "compra" ? "giro" : null) as PurchaseKind | null,
  not_of_business: false,
});

interface DocumentDialogProps extends Month {
  direction: TaxDirection;
  onClose(): void;
}

export function DocumentDialog({ view, show, direction, onClose }: DocumentDialogProps) {
  const side = SIDES[direction];
  const [form, change] = useFields(blank(direction));
  const amount = (key: "net_minor" | "exempt_minor" | "tax_minor") => ({
    placeholder: "$0",
    ...figure(form, change, key),
  });
  const save = async () => {
    show(await call("add_tax_document", { period: view.period, input: { ...form, direction } }));
    onClose();
  };
  return (
    <FormDialog
      size="lg"
      title={`Agregar documento de ${direction}`}
      subtitle={
        "Para lo que no está en el registro importado ni en ORVANE: " +
        "por ejemplo, el resumen de boletas del mes o una declaración de ingreso."
      }
      action="Agregar"
      onSave={save}
      onClose={onClose}
    >
      <div className="columns">
        <SelectField
          label="Tipo de documento"
          options={side.types.map(type => ({ value: String(type), label: `${type} · ${documentTypeName(type)}` }))}
          value={String(form.sii_type)}
          onChange={type => change({ sii_type: Number(type) })}
        />
        <WholeField
          label="Cantidad de documentos"
          min={1}
          max={1_000_000}
          hint="Más de 1 para un resumen"
          placeholder="1"
          {...field(form, change, "doc_count")}
        />
      </div>
      <div className="columns">
        <TextField label="Folio" maxLength={20} optional {...field(form, change, "folio")} />
        <DateField label="Fecha" optional {...field(form, change, "issue_date")} />
      </div>
      <div className="columns">
        <TextField label={side.party} maxLength={100} optional {...field(form, change, "counterpart_name")} />
        <TextField label="RUT" maxLength={12} optional {...field(form, change, "counterpart_rut")} />
      </div>
      <div className="tax-trio">
        <MoneyField label="Neto" {...amount("net_minor")} />
        <MoneyField label="Exento" {...amount("exempt_minor")} />
        <MoneyField label="IVA" {...amount("tax_minor")} />
      </div>
      {form.purchase_kind ? (
        <SelectField label="Crédito fiscal" options={KIND_OPTIONS} {...field(form, change, "purchase_kind")} />
      ) : (
        <Checkbox
          label="No es del giro"
          hint="Venta de un activo fijo, por ejemplo"
          {...field(form, change, "not_of_business")}
        />
      )}
    </FormDialog>
  );
}
