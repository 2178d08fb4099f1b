import type { Receiver } from "../../base/api";
import { useSession } from "../../core/session";
import { Card, Checkbox, field, TextField } from "../../ui";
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
  return (
    <Card
      title="Datos del receptor"
      subtitle="Se completan solos desde la ficha del cliente. Puedes corregirlos para este documento."
    >
      <div className="columns">
        <TextField label="RUT" placeholder="12.345.678-5" {...field(receiver, onChange, "rut")} />
        <TextField label="Razón social" {...field(receiver, onChange, "name")} />
        <TextField label="Giro" {...field(receiver, onChange, "activity")} />
        <TextField label="Dirección" {...field(receiver, onChange, "address")} />
        <TextField label="Comuna" {...field(receiver, onChange, "commune")} />
        <TextField label="Ciudad" {...field(receiver, onChange, "city")} />
        <RegionField {...field(receiver, onChange, "region")} />
        <TextField label="Contacto" {...field(receiver, onChange, "contact")} />
        <TextField label="Correo" {...field(receiver, onChange, "email")} />
        <TextField label="Teléfono" optional {...field(receiver, onChange, "phone")} />
        {differs && can("clientes.editar") && (
          <Checkbox
            className="wide"
            label="Guardar estos datos en la ficha del cliente"
            hint="Así se completan solos la próxima vez."
            value={keep}
            onChange={onKeep}
          />
        )}
      </div>
    </Card>
  );
}
