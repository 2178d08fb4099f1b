import { Lock } from "lucide-react";
import { call } from "../../core/backend";
import { navigate, useQuery } from "../../core/router";
import { useSession } from "../../core/session";
import { ListPage, Loaded, useLoad } from "../../ui";
import { CustomerInsightsTab } from "./customers";
import { Section } from "./parts";
import { ProductInsightsTab } from "./products";
import { ReportPage } from "./report";

const TABS = [
  {
    value: "reportes",
    label: "Reportes",
    Content: Catalogue,
    subtitle:
      "Respuestas claras sobre tu negocio. Elige un reporte, ajusta el período y expórtalo a Excel si lo necesitas.",
  },
  {
    value: "productos",
    label: "Productos",
    Content: ProductInsightsTab,
    subtitle: "Qué se vende, qué deja margen, qué crece y qué está detenido.",
  },
  {
    value: "clientes",
    label: "Clientes",
    Content: CustomerInsightsTab,
    subtitle: "Quién te compra, cada cuánto, cuánto te deja y quién dejó de venir.",
  },
];

export default function Analysis() {
  const [query] = useQuery();
  const tabs = useSession().can("ventas.ver") ? TABS : [];
  if (query.r) return <ReportPage key={query.r} id={query.r} />;
  const { subtitle, Content } = tabs.find(tab => tab.value === query.tab) ?? TABS[0]!;
  return (
    <ListPage title="Análisis y reportes" subtitle={subtitle} tabs={tabs}>
      <Content />
    </ListPage>
  );
}

function Catalogue() {
  const catalogue = useLoad(() => call("report_catalog"), []);
  return (
    <Loaded from={catalogue}>
      {reports => (
        <div className="report-groups">
          {[...new Set(reports.map(report => report.group))].map(group => (
            <Section key={group} title={group}>
              <div className="report-cards">
                {reports
                  .filter(report => report.group === group)
                  .map(({ id, title, description, available }) => (
                    <button
                      key={id}
                      type="button"
                      className="stat"
                      disabled={!available}
                      onClick={() => navigate(`/analisis?r=${id}`)}
                    >
                      <strong>{title}</strong>
                      <small className="muted">{description}</small>
                      {!available && (
                        <small className="card-link muted">
                          <Lock size={13} aria-hidden /> Requiere un permiso que tu usuario no tiene
                        </small>
                      )}
                    </button>
                  ))}
              </div>
            </Section>
          ))}
        </div>
      )}
    </Loaded>
  );
}
