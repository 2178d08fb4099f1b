import { Pencil, Repeat } from "lucide-react";
import { useState } from "react";
import { formatMoney, joined } from "../../base";
import type { RecurringItem } from "../../base/api";
import { call } from "../../core/backend";
import { useQuery } from "../../core/router";
import { useSession } from "../../core/session";
import { Badge, Card, classes, EmptyState, IconButton, Loaded, Row, TwoLines, useLoad } from "../../ui";
import { Flow } from "./amounts";
import { RecurringForm } from "./recurring-form";
import { monthlyTotal, scheduleText } from "./schedules";
import { WriteButton } from "./write-button";

/** A tab of Dinero and of Gastos. `nuevo` in the address opens the form. */
export default function Recurring({ changed }: { changed(): void }) {
  const [query, setQuery] = useQuery();
  const [editing, setEditing] = useState<RecurringItem>();
  const items = useLoad(() => call("recurring"), []);
  const saved = (all: RecurringItem[]) => {
    items.set(all);
    changed();
  };
  const close = () => {
    setEditing(undefined);
    setQuery({ nuevo: null });
  };
  const empty = (
    <EmptyState
      icon={Repeat}
      title="Sin movimientos recurrentes"
      text="Anota tus pagos fijos para ver con anticipación cuánto dinero vas a necesitar."
      action={<WriteButton onClick={() => setQuery({ nuevo: "1" })}>Agregar el primero</WriteButton>}
    />
  );
  return (
    <>
      <p className="muted">
        Lo que se repite: arriendo, internet, una mantención que te pagan cada mes. ORVANE los muestra en el calendario
        y en la proyección de caja hasta que registras el gasto de ese período. No se registran solos.
      </p>
      <Loaded from={items}>{all => (all.length === 0 ? empty : <Schedules items={all} onEdit={setEditing} />)}</Loaded>
      {(editing || query.nuevo) && <RecurringForm item={editing} onSaved={saved} onClose={close} />}
    </>
  );
}

function Schedules({ items, onEdit }: { items: RecurringItem[]; onEdit(item: RecurringItem): void }) {
  const { can } = useSession();
  return (
    <>
      <div className="figures">
        <span>
          Egresos al mes (aprox.): <strong>{formatMoney(monthlyTotal(items, "egreso"))}</strong>
        </span>
        <span>
          Ingresos al mes (aprox.):{" "}
          <strong className="text-success">{formatMoney(monthlyTotal(items, "ingreso"))}</strong>
        </span>
      </div>
      <Card flush>
        {items.map(item => {
          const income = item.direction === "ingreso";
          const name = (
            <span className="line">
              <strong>{item.description}</strong>
              <Badge tone={income ? "success" : "neutral"}>{income ? "Ingreso" : "Egreso"}</Badge>
              {!item.active && <Badge>Pausado</Badge>}
            </span>
          );
          return (
            <Row key={item.id} className={classes(!item.active && "paused")}>
              <span className="grow">
                <TwoLines main={name} sub={joined(" · ", scheduleText(item), item.category)} />
              </span>
              <Flow amount={income ? item.amount_minor : -item.amount_minor} />
              {can("dinero.registrar") && (
                <IconButton
                  icon={Pencil}
                  iconSize={16}
                  label={`Editar ${item.description}`}
                  onClick={() => onEdit(item)}
                />
              )}
            </Row>
          );
        })}
      </Card>
    </>
  );
}
