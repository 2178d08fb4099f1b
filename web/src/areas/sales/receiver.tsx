import type { Receiver } from "../../base/api";
import { useSession } from "../../core/session";
import { Card, Checkbox, TextField } from "../../ui";
import { RegionField } from "../customers/region-field";

interface ReceiverCardProps {
  receiver: Receiver;
  onChange(change: Partial<Receiver>): void;
  /** What is typed is not what the customer's file says. */
  differs: boolean;
  keep: boolean;
  onKeep(keep: boolean): void;
}

/** Who an internal invoice is made out to. */
export function ReceiverCard({ receiver, onChange, differs, keep, onKeep }: ReceiverCardProps) {
  const { can } = useSession();
  const field = (key: keyof Receiver, label: string) => ({
    label,
    value: receiver[key] ?? "",
    onChange: (text: string) => onChange({ [key]: text || null }),
  });
  return (
    <Card
      title="Datos del receptor"
      subtitle="Se completan solos desde la ficha del cliente. Puedes corregirlos para este documento."
    >
      <div className="columns">
        <TextField placeholder="12.345.678-5" {...field("rut", "RUT")} />
        <TextField {...field("name", "Razón social")} />
        <TextField {...field("activity", "Giro")} />
        <TextField {...field("address", "Dirección")} />
        <TextField {...field("commune", "Comuna")} />
        <TextField {...field("city", "Ciudad")} />
        <RegionField value={receiver.region ?? ""} onChange={region => onChange({ region: region || null })} />
        <TextField {...field("contact", "Contacto")} />
        <TextField {...field("email", "Correo")} />
        <TextField optional {...field("phone", "Teléfono")} />
        {differs && can("clientes.editar") && (
          <Checkbox
            className="wide"
            label="Guardar estos datos en la ficha del cliente"
            hint="Así se completan solos la próxima vez."
            checked={keep}
            onChange={onKeep}
          />
        )}
      </div>
    </Card>
  );
}
