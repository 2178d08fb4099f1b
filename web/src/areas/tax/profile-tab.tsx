import { choices } from "../../base";
import type { TaxProfile } from "../../base/api";
import { call } from "../../core/backend";
import { useSession } from "../../core/session";
import {
  field,
  Loaded,
  Notice,
  PercentField,
  SelectField,
  SettingsSection,
  useFields,
  useLoad,
  useToast,
  WholeField,
} from "../../ui";
import { REGIME_LABELS } from "./labels";

const UTM_DECIMALS = [
  { value: "", label: "Sin redondeo intermedio" },
  ...["0", "2", "4"].map(value => ({ value, label: `${value} decimales` })),
];

export function ProfileTab({ onSaved }: { onSaved(): void }) {
  const stored = useLoad(() => call("tax_profile"), []);
  return (
    <>
      <Loaded from={stored}>{profile => <ProfileForm stored={profile} onSaved={onSaved} />}</Loaded>
      <Notice title="Qué viene">
        La renta anual (F22) del régimen Pro Pyme general está en la pestaña «Renta anual»; los otros regímenes vienen
        después. El impuesto único del sueldo empresarial pasa directo al código 48 del F29.
      </Notice>
    </>
  );
}

function ProfileForm({ stored, onSaved }: { stored: TaxProfile; onSaved(): void }) {
  const toast = useToast();
  const editable = useSession().can("contabilidad.editar");
  const [profile, change, setProfile] = useFields(stored);
  const save = async () => {
    setProfile(await call("save_tax_profile", { profile }));
    toast("success", "Configuración tributaria guardada.");
    onSaved();
  };
  return (
    <SettingsSection
      title="Tu empresa ante el SII"
      subtitle="Se ingresa una sola vez. Lo ves en sii.cl, en los datos de tu empresa, o te lo indica tu contador."
      action="Guardar"
      onSave={editable ? save : undefined}
    >
      <fieldset className="columns tax-profile" disabled={!editable}>
        <SelectField
          label="Régimen tributario"
          hint="Define cómo se preparará la renta anual (F22)"
          options={choices<string>(REGIME_LABELS)}
          {...field(profile, change, "regime")}
        />
        <PercentField
          label="Tasa de PPM de la empresa"
          optional
          exact
          hint="La que te asignó el SII (aparece en tu propuesta de F29) o te indica tu contador"
          {...field(profile, change, "ppm_rate_ppm")}
        />
        <WholeField
          label="Día de vencimiento del F29"
          hint="Del mes siguiente; depende de cómo declaras (pregúntale a tu contador)"
          placeholder="1 a 28"
          min={1}
          max={28}
          {...field(profile, change, "due_day")}
        />
        <SelectField
          label="Reajuste del remanente: decimales de UTM"
          hint="Cómo convierte tu contador el remanente a UTM"
          options={UTM_DECIMALS}
          value={String(profile.utm_decimals ?? "")}
          onChange={decimals => change({ utm_decimals: decimals ? Number(decimals) : null })}
        />
        <PercentField
          label="Proporción del IVA de uso común"
          optional
          exact
          hint={
            "Solo si tienes ventas afectas y exentas a la vez: la define tu contador. " +
            "No es tu tasa de IVA: esa se anota en Mi negocio."
          }
          {...field(profile, change, "common_use_ppm")}
        />
      </fieldset>
    </SettingsSection>
  );
}
