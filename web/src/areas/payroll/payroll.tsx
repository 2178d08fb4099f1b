import { addMonths, choices, currentMonth, formatMonth, isMonth } from "../../base";
import { useQuery } from "../../core/router";
import { ListPage, MonthBar, whenLeaving } from "../../ui";
import { IndicatorsTab } from "./indicators";
import { MonthTab } from "./month";
import { PeopleTab } from "./people";
import { PreviredTab } from "./previred";

const TABS = choices({
  liquidaciones: "Liquidaciones del mes",
  previred: "Previred y libro",
  personas: "Personas",
  indicadores: "Indicadores del mes",
});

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
        "Prepara la liquidación de tu sueldo empresarial y la de tus trabajadores, " +
        "con sus cotizaciones e impuesto único. " +
        "ORVANE no envía nada: te deja todo listo para pagar en Previred y declarar en el F29."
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
  const current = currentMonth();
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
