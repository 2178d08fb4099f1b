import { type ReactNode, useMemo, useState } from "react";
import { formatInt, formatMoney } from "../../base";
import { useQuery } from "../../core/router";
import { Badge, Button, type Columns, EmptyState, SearchList, SelectField, useFilter } from "../../ui";
import "./reports.css";

export const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="titled stack tight">
    <h2>{title}</h2>
    {children}
  </section>
);

export const AbcBadge = ({ abc, prefix = "" }: { abc: string; prefix?: string }) =>
  abc ? <Badge tone={abc === "A" ? "accent" : abc === "B" ? "info" : "neutral"}>{prefix + abc}</Badge> : !prefix && "—";

export const Why = ({ children, advice }: { children: string; advice?: string | false }) => (
  <div className="box stack tight">
    <strong>¿Por qué?</strong>
    <p>{children}</p>
    {advice && <p className="muted">{advice}</p>}
  </div>
);

export const moneyOrDash = (amount: number) => (amount ? formatMoney(amount) : "—");
export const daysAgo = (days: number) => (days <= 0 ? "Hoy" : `hace ${formatInt(days)} d`);

/** `costs` marks what only a user who sees them is offered. */
export interface Situation<Row> {
  value: string;
  label: string;
  test(row: Row): boolean;
  explanation?: string;
  costs?: boolean;
}
export interface Order<Row> {
  label: string;
  /** The largest first; null last. */
  figure(row: Row): number | null;
  costs?: boolean;
}

interface InsightListProps<Row> {
  label: string;
  rows: Row[];
  costs: boolean;
  situations: Situation<Row>[];
  orders: Order<Row>[];
  placeholder: string;
  textOf(row: Row): string;
  note?: string;
  columns: Columns<Row>;
  empty: string;
  drawer(row: Row, close: () => void): ReactNode;
}

/** Products or customers: narrowed to a situation, which the address keeps, searched, ordered and opened. */
export function InsightList<Row extends { uid: string }>(props: InsightListProps<Row>) {
  const { rows, costs } = props;
  const [query, setQuery] = useQuery();
  const everyone: Situation<Row> = { value: "", label: "Todos", test: () => true };
  const situations = [everyone, ...props.situations.filter(each => costs || !each.costs)];
  const situation = situations.find(each => each.value === query.filtro) ?? everyone;
  const orders = props.orders.filter(each => costs || !each.costs);
  const [order, setOrder] = useState(orders[0]!);
  const ordered = useMemo(() => {
    const figure = (row: Row) => order.figure(row) ?? -Number.MAX_VALUE;
    return rows.filter(situation.test).sort((a, b) => figure(b) - figure(a));
  }, [rows, order, situation.test]);
  const search = useFilter(ordered, props.textOf);
  const [open, setOpen] = useState<Row | null>(null);
  return (
    <>
      <div className="line">
        {situations.map(each => (
          <Button
            key={each.value}
            size="sm"
            variant={each === situation ? "subtle" : "secondary"}
            aria-pressed={each === situation}
            onClick={() => setQuery({ filtro: each.value })}
          >
            {each.label} <span className="count">{formatInt(rows.filter(each.test).length)}</span>
          </Button>
        ))}
      </div>
      {situation.explanation && <p className="muted">{situation.explanation}</p>}
      <SearchList
        search={search}
        placeholder={props.placeholder}
        filters={
          <>
            <SelectField
              aria-label="Ordenar"
              options={orders.map(each => each.label)}
              value={order.label}
              onChange={label => setOrder(orders.find(each => each.label === label)!)}
            />
            {props.note && <span className="muted small">{props.note}</span>}
          </>
        }
        label={props.label}
        columns={props.columns}
        rowKey={row => row.uid}
        onOpen={row => setOpen(row)}
        empty={<EmptyState title={props.empty} />}
      />
      {open && props.drawer(open, () => setOpen(null))}
    </>
  );
}
