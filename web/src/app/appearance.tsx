import { choices } from "../base";
import { usePrefs } from "../core/prefs";
import { field, Segmented, SettingsSection } from "../ui";
import { VIEWS } from "./top-bar";

const THEMES = choices({ sistema: "Igual que el sistema", claro: "Claro", oscuro: "Oscuro" });
const DENSITIES = choices({ comoda: "Cómoda", compacta: "Compacta" });

export default function Appearance() {
  const { prefs, setPrefs } = usePrefs();
  return (
    <SettingsSection title="Apariencia" subtitle="Preferencias de este computador. No cambian los datos del negocio.">
      <Segmented label="Tema" options={THEMES} {...field(prefs, setPrefs, "theme")} />
      <div className="stack tight">
        <Segmented label="Densidad" options={DENSITIES} {...field(prefs, setPrefs, "density")} />
        <small className="muted">Compacta muestra más filas: útil si digitas todo el día.</small>
      </div>
      <div className="stack tight">
        <Segmented label="Vista" options={VIEWS} {...field(prefs, setPrefs, "view")} />
        <small className="muted">
          Simple usa lenguaje de negocio (“Dinero que te deben”); Contador usa términos contables (“Deudores por
          venta”). No cambia permisos.
        </small>
      </div>
    </SettingsSection>
  );
}
