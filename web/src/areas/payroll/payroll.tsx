import { addMonths, formatMonth, isMonth, todayIso } from "../../base";
import { useQuery } from "../../core/router";
import { ListPage, MonthBar, whenLeaving } from "../../ui";
import { IndicatorsTab } from "./indicators";
import { MonthTab } from "./month";
import { PeopleTab } from "./people";
import { PreviredTab } from "./previred";

const TABS = [
  { value: "liquidaciones", label: "Liquidaciones del mes" },
  { value: "previred", label: "Previred y libro" },
  { value: "personas", label: "Personas" },
  { value: "indicadores", label: "Indicadores del mes" },
] as const;

const MONTHLY = {
  liquidaciones: { about: "Remuneraciones de", Tab: MonthTab },
  previred: { about: "Cotizaciones de", Tab: PreviredTab },
  indicadores: { about: "Indicadores de", Tab: IndicatorsTab },
};

export default function PayrollPage() {
  return (
    <ListPage
      title="Remuneraciones"
      subtitle={
        "Prepara la liquidación de tu sueldo empresarial y la de tus trabajadores, con sus cotizaciones e impuesto " +
        "único. ORVANE no envía nada: te deja todo listo para pagar en Previred y declarar en el F29."
      }
      tabs={TABS}
      keep={["periodo"]}
    >
      {tab => (tab === "personas" ? <PeopleTab /> : <Monthly {...MONTHLY[tab]} />)}
    </ListPage>
  );
}

function Monthly({ about, Tab }: (typeof MONTHLY)[keyof typeof MONTHLY]) {
  const [query, setQuery] = useQuery();
  const current = todayIso().slice(0, 7);
  const period = isMonth(query.periodo) ? query.periodo : current;
  return (
    <>
      <div className="line">
        <MonthBar
          value={period}
          max={addMonths(current, 1)}
          onChange={periodo => whenLeaving(() => setQuery({ periodo }))}
        />
        <span className="muted">
          {about} {formatMonth(period)}
        </span>
      </div>
      <Tab key={period} period={period} />
    </>
  );
}
