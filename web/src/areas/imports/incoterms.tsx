import { useState } from "react";
import type { IncotermInfo } from "../../base/api";
import { call } from "../../core/backend";
import { Badge, Card, Loaded, useLoad } from "../../ui";
import { COST_KINDS } from "./terms";

const GROUPS = { E: "Salida", F: "Transporte principal no pagado", C: "Transporte principal pagado", D: "Llegada" };

export function IncotermsGuide() {
  const terms = useLoad(() => call("incoterms"), []);
  return <Loaded from={terms}>{terms => <Guide terms={terms} />}</Loaded>;
}

function Guide({ terms }: { terms: IncotermInfo[] }) {
  const [chosen, setChosen] = useState(terms.find(term => term.code === "FOB") ?? terms[0]);
  return (
    <div className="incoterms">
      <Card>
        {Object.entries(GROUPS).map(([group, label]) => (
          <section key={group}>
            <h3 className="muted">
              {group} · {label}
            </h3>
            {terms
              .filter(term => term.content?.grupo === group)
              .map(term => (
                <button
                  key={term.code + term.version}
                  type="button"
                  aria-pressed={term === chosen}
                  onClick={() => setChosen(term)}
                >
                  <strong className="mono">{term.code}</strong> {term.name}
                </button>
              ))}
          </section>
        ))}
      </Card>
      {chosen && <Term {...chosen} />}
    </div>
  );
}

const Duties = ({ title, items }: { title: string; items: string[] }) => (
  <div className="box">
    <h3>{title}</h3>
    <ul>
      {items.map(item => (
        <li key={item}>{item}</li>
      ))}
    </ul>
  </div>
);

function Term({ code, version, name, content, source }: IncotermInfo) {
  if (!content) return null;
  const badges = (
    <>
      <Badge>{version}</Badge>
      <Badge tone="info">{content.transporte === "maritimo" ? "Solo marítimo" : "Cualquier transporte"}</Badge>
    </>
  );
  return (
    <div className="stack">
      <Card title={`${code} · ${name}`} actions={badges}>
        <div className="columns">
          <div className="wide">
            <h3>Entrega</h3>
            <p>{content.entrega}</p>
          </div>
          <div className="wide">
            <h3>Riesgo</h3>
            <p>{content.riesgo}</p>
          </div>
          <Duties title="Paga el vendedor" items={content.vendedor} />
          <Duties title="Paga el comprador" items={content.comprador} />
        </div>
      </Card>
      <Card title="Si importas con este Incoterm">
        <div className="stack tight">
          <p>{content.nota}</p>
          <div className="line">
            {content.agregar.map(kind => (
              <Badge key={kind} tone="accent">
                Agregar: {COST_KINDS[kind].label}
              </Badge>
            ))}
          </div>
        </div>
      </Card>
      <p className="small muted">{source}</p>
    </div>
  );
}
