import { Plus, Users } from "lucide-react";
import { useState } from "react";
import { formatDate, formatMoney, formatRut, joined } from "../../base";
import type { Worker } from "../../base/api";
import { call } from "../../core/backend";
import { navigate, useQuery } from "../../core/router";
import { useSession } from "../../core/session";
import { Badge, Button, Card, EmptyState, Loaded, Row, useLoad } from "../../ui";
import { CONTRACTS, healthLabel } from "./labels";
import { newPerson, type Person, PersonForm } from "./person-form";

export function PeopleTab() {
  const workers = useLoad(() => call("workers"), []);
  return <Loaded from={workers}>{data => <People workers={data} onSaved={workers.reload} />}</Loaded>;
}

function People({ workers, onSaved }: { workers: Worker[]; onSaved(): void }) {
  const editable = useSession().can("remuneraciones.editar");
  const [query, setQuery] = useQuery();
  const noOwner = !workers.some(worker => worker.is_owner);
  const [person, setPerson] = useState<Person | null>(
    editable && query.nueva ? newPerson(query.nueva === "dueno") : null,
  );
  const close = () => {
    setPerson(null);
    setQuery({ nueva: null });
  };

  const actions = editable && (
    <>
      {noOwner && (
        <Button variant="secondary" icon={Plus} onClick={() => setPerson(newPerson(true))}>
          Sueldo empresarial
        </Button>
      )}
      <Button icon={Plus} onClick={() => setPerson(newPerson(false))}>
        Agregar trabajador
      </Button>
    </>
  );
  return (
    <>
      <Card flush title="Personas" subtitle="Sus condiciones se usan para preparar cada liquidación" actions={actions}>
        {workers.length === 0 && (
          <EmptyState
            icon={Users}
            title="Agrega a quien recibe remuneración"
            text="Empieza por ti: si trabajas en tu empresa y te pagas un sueldo fijo, es tu sueldo empresarial."
            action={
              editable && <Button onClick={() => setPerson(newPerson(true))}>Agregar mi sueldo empresarial</Button>
            }
          />
        )}
        {workers.map(worker => (
          <PersonRow key={worker.id} worker={worker} onEdit={editable ? () => setPerson(worker) : undefined} />
        ))}
      </Card>
      {person && <PersonForm person={person} onSaved={onSaved} onClose={close} />}
    </>
  );
}

function PersonRow({ worker, onEdit }: { worker: Worker; onEdit?(): void }) {
  const { terms } = worker;
  const since = joined(
    " hasta ",
    `desde ${formatDate(worker.start_date)}`,
    worker.end_date && formatDate(worker.end_date),
  );
  return (
    <Row className="pay-person">
      <div className="grow">
        <span className="line">
          <strong>{worker.name}</strong>
          {worker.is_owner && <Badge tone="accent">Sueldo empresarial</Badge>}
          {!worker.active && <Badge>Inactivo</Badge>}
        </span>
        <p className="muted small">
          {joined(" · ", formatRut(worker.rut), worker.position, CONTRACTS[terms.contract], since)}
        </p>
        <p className="muted small">
          {joined(
            " · ",
            `AFP ${terms.afp ?? "no cotiza"}`,
            healthLabel(terms) ?? "Sin salud",
            terms.afc ? "Seguro de cesantía" : null,
          )}
        </p>
      </div>
      <strong>{formatMoney(terms.base_salary)}</strong>
      <div className="actions">
        {!worker.is_owner && (
          <Button variant="ghost" size="sm" onClick={() => navigate(`/remuneraciones/finiquito/${worker.id}`)}>
            Finiquito
          </Button>
        )}
        {onEdit && (
          <Button variant="secondary" size="sm" onClick={onEdit}>
            Editar
          </Button>
        )}
      </div>
    </Row>
  );
}
