import { useState } from "react";
import { formatDate } from "../../base";
import type { MoneyAccount, StatementLine } from "../../base/api";
import { linkPath } from "../../core/paths";
import { Link } from "../../core/router";
import { Badge, Card, Row, ShowMore, useAction } from "../../ui";
import { Flow } from "../money/amounts";
import { WriteButton } from "../money/write-button";
import { type Action, actionLabel, Classify } from "./classify";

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
      await onSettle(line.uid, action);
      setOpen(null);
      return told;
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

function Explanation({ status, matched, note, suggestions: [best] }: StatementLine) {
  if (status === "ignorado") return `Ignorado: ${note}`;
  if (status === "conciliado")
    return matched?.link ? <Link to={linkPath(matched.link)}>{matched.label}</Link> : matched?.label;
  return best ? `Sugerencia: ${best.label} · ${best.detail}` : "Sin sugerencias: elige qué es";
}

function Choices({ line, onSettle, onOpen }: LineProps) {
  const [best] = line.suggestions;
  if (!best || best.score < 50)
    return (
      <WriteButton size="sm" variant="secondary" onClick={onOpen}>
        Elegir qué es
      </WriteButton>
    );
  const { action: kind, target_uid, category_id } = best;
  const apply = () => onSettle({ kind, target_uid, category_id }, "Movimiento conciliado.");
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

const Settled = ({ line, onSettle }: LineProps) => (
  <>
    {line.status === "conciliado" ? <Badge tone="success">Conciliado</Badge> : <Badge>Ignorado</Badge>}
    <WriteButton
      size="sm"
      variant="ghost"
      onClick={() => onSettle({ kind: "deshacer" }, "Movimiento vuelve a revisión.")}
    >
      Deshacer
    </WriteButton>
  </>
);
