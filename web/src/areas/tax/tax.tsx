import { type ReactNode, useState } from "react";
import { addMonths, currentMonth, formatMonth, isMonth } from "../../base";
import type { TaxDirection } from "../../base/api";
import { call } from "../../core/backend";
import { useQuery } from "../../core/router";
import { useSession } from "../../core/session";
import { ListPage, Loaded, MonthBar, useLoad, whenLeaving } from "../../ui";
import AccountingTab from "../accounting/tab";
import type { Month } from "./drafts";
import { F22Tab } from "./f22-tab";
import { F29Tab } from "./f29-tab";
import { ProfileTab } from "./profile-tab";
import { RegisterTab } from "./register-tab";
import "./tax.css";

export default function TaxPage() {
  const { can } = useSession();
  const [query, setQuery] = useQuery();
  const thisMonth = currentMonth();
  const period = isMonth(query.periodo) ? query.periodo : addMonths(thisMonth, -1);
  // Until April one is still busy with the year before.
  const year = Number(/^\d{4}$/.test(query.anio ?? "") ? query.anio : addMonths(thisMonth, -4).slice(0, 4));
  const f29 = useLoad(() => call("f29", { period }), [period]);
  const [direction, setDirection] = useState<TaxDirection>("venta"); // stays from month to month

  const ofMonth = (content: (month: Month) => ReactNode) => (
    <>
      <div className="line">
        <MonthBar value={period} max={thisMonth} onChange={periodo => whenLeaving(() => setQuery({ periodo }))} />
        <span className="muted">F29 de {formatMonth(period)}</span>
      </div>
      <Loaded from={f29}>
        {view => (
          <div key={`${view.period} ${view.status}`} className="stack">
            {content({ view, show: f29.set, editable: can("contabilidad.editar") && view.status === "borrador" })}
          </div>
        )}
      </Loaded>
    </>
  );
  const tabs = [
    { value: "f29", label: "Formulario 29", content: () => ofMonth(month => <F29Tab {...month} />) },
    {
      value: "registro",
      label: "Compras y ventas del mes",
      count: f29.data?.docs.length,
      content: () => ofMonth(month => <RegisterTab {...month} direction={direction} onDirection={setDirection} />),
    },
    { value: "f22", label: "Renta anual (F22)", content: () => <F22Tab year={year} /> },
    { value: "contabilidad", label: "Contabilidad", content: () => <AccountingTab /> },
    { value: "configuracion", label: "Configuración tributaria", content: () => <ProfileTab onSaved={f29.reload} /> },
  ];
  return (
    <ListPage
      title="Impuestos y contabilidad"
      subtitle={
        "Prepara tu declaración mensual (F29) y tu renta anual (F22) " +
        "con tus ventas, compras, importaciones y remuneraciones. " +
        "ORVANE no declara: te deja cada código listo para copiar en sii.cl y te explica de dónde sale."
      }
      tabs={tabs}
      keep={["periodo", "anio"]}
    >
      {open => tabs.find(tab => tab.value === open)!.content()}
    </ListPage>
  );
}
