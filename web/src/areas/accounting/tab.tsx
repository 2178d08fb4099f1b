import { useQuery } from "../../core/router";
import { whenLeaving } from "../../core/unsaved";
import { Segmented } from "../../ui";
import { ChartOfAccounts } from "./chart";
import { Journal } from "./journal";
import { Periods } from "./periods";
import { Summary } from "./summary";
import "./accounting.css";

const SECTIONS = [
  { value: "resumen", label: "Resumen y libros", Content: Summary },
  { value: "asientos", label: "Asientos", Content: Journal },
  { value: "cierre", label: "Cierre de meses", Content: Periods },
  { value: "plan", label: "Plan de cuentas", Content: ChartOfAccounts },
] as const;

/** The books. The address keeps `seccion` and `mes`, so whoever follows an entry to its document comes back to it. */
export default function AccountingTab() {
  const [query, setQuery] = useQuery();
  const { value, Content } = SECTIONS.find(section => section.value === query.seccion) ?? SECTIONS[0];
  return (
    <div className="stack">
      <div className="line books-head">
        <Segmented
          label="Sección"
          bare
          options={SECTIONS}
          value={value}
          onChange={seccion => whenLeaving(() => setQuery({ seccion }))}
        />
        <small className="muted">
          La contabilidad se arma sola desde tus ventas, compras, gastos, cobros, pagos, inventario y remuneraciones.
        </small>
      </div>
      <Content />
    </div>
  );
}
