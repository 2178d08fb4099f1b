import { useState } from "react";
import { formatDate, joined } from "../../base";
import type { MoneyAccount, StatementLine } from "../../base/api";
import { call } from "../../core/backend";
import { linkPath } from "../../core/paths";
import { Link } from "../../core/router";
import { Badge, Card, Row, ShowMore, useAction } from "../../ui";
import { closedBooks } from "../business/closed-books";
import { Flow } from "../money/amounts";
import { WriteButton } from "../money/write-button";
import { type Action, actionLabel, Classify, isSure, RECORDS_NOTHING, useMayApply } from "./classify";

interface LinesProps {
  /** The first ones of `count`. */
  lines: StatementLine[];
  count: number;
  empty: string;
  /** The business's other active accounts. */
  others: MoneyAccount[];
  onMore(): void;
  onSettle(uid: string, action: Action): Promise<void>;
}

export function Lines({ lines, count, empty, others, onMore, onSettle }: LinesProps) {
  const [open, setOpen] = useState<StatementLine | null>(null);
  const settle = useAction(
    async (line: StatementLine, action: Action, told: string) => {
      const booked = RECORDS_NOTHING.includes(action.kind) ? [] : [line.date];
      const { closed } = await call("settled_months", { booked, taxed: [] });
      await onSettle(line.uid, action);
      setOpen(null);
      return joined(" ", told, closedBooks(closed));
    },
    { done: told => told, errorAsToast: true },
  );
  return (
    <Card flush>
      {count === 0 && <p className="table-empty muted">{empty}</p>}
      {lines.map(line => (
        <Line
          key={line.uid}
          line={line}
          onSettle={(action, told) => settle.run(line, action, told)}
          onOpen={() => setOpen(line)}
        />
      ))}
      <ShowMore left={count - lines.length} onClick={onMore} />
      {open && (
        <Classify
          line={open}
          others={others}
          busy={settle.busy}
          onSettle={(action, told) => settle.run(open, action, told)}
          onClose={() => setOpen(null)}
        />
      )}
    </Card>
  );
}

interface LineProps {
  line: StatementLine;
  onSettle(action: Action, told: string): void;
  onOpen(): void;
}

const Line = (props: LineProps) => (
  <Row className="bank-line">
    <span className="muted">{formatDate(props.line.date)}</span>
    <span>
      {props.line.description} {props.line.reference && <small className="faint">{props.line.reference}</small>}
    </span>
    <strong>
      <Flow amount={props.line.amount_minor} />
    </strong>
    <div className="bank-line-state">
      <small className="muted grow">
        <Explanation {...props.line} />
      </small>
      {props.line.status === "pendiente" ? <Choices {...props} /> : <Settled {...props} />}
    </div>
  </Row>
);

/** The best suggestion, if it is sure and this user may do it. */
function useSureMatch({ suggestions: [best] }: StatementLine) {
  const mayApply = useMayApply();
  return best && isSure(best) && mayApply(best) ? best : undefined;
}

function Explanation(line: StatementLine) {
  const { status, matched, note } = line;
  const best = useSureMatch(line);
  if (status === "ignorado") return `Ignorado: ${note}`;
  if (status === "conciliado")
    return matched?.link ? <Link to={linkPath(matched.link)}>{matched.label}</Link> : matched?.label;
  return best ? `Sugerencia: ${best.label} · ${best.detail}` : "Sin sugerencias: elige qué es";
}

function Choices({ line, onSettle, onOpen }: LineProps) {
  const best = useSureMatch(line);
  if (!best)
    return (
      <WriteButton size="sm" variant="secondary" onClick={onOpen}>
        Elegir qué es
      </WriteButton>
    );
  const { action: kind, target_uid, category_id, recurring_id } = best;
  const apply = () => onSettle({ kind, target_uid, category_id, recurring_id }, "Movimiento conciliado.");
  return (
    <>
      <WriteButton size="sm" onClick={kind === "gasto" && !category_id ? onOpen : apply}>
        {actionLabel(best)}
      </WriteButton>
      <WriteButton size="sm" variant="secondary" onClick={onOpen}>
        Otra opción
      </WriteButton>
    </>
  );
}

/** Undoing takes the link away, not what stands in the books. */
function undone({ matched }: StatementLine) {
  const told = "Movimiento vuelve a revisión.";
  if (!matched) return told;
  const [, place] =
    [
      ["/ventas", "Ventas"],
      ["/compras", "Compras"],
      ["/gastos", "Gastos"],
    ].find(([path]) => matched.link?.startsWith(path!)) ?? [];
  return `${told} Lo registrado no se borra: “${matched.label}” sigue en ${place ?? "Dinero → Cuentas"}.`;
}

const Settled = ({ line, onSettle }: LineProps) => (
  <>
    {line.status === "conciliado" ? <Badge tone="success">Conciliado</Badge> : <Badge>Ignorado</Badge>}
    <WriteButton size="sm" variant="ghost" onClick={() => onSettle({ kind: "deshacer" }, undone(line))}>
      Deshacer
    </WriteButton>
  </>
);
