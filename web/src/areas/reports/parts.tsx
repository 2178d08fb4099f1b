import { type ReactNode, useState } from "react";
import { formatInt, formatMoney } from "../../base";
import type { InsightFilterInput, Stretch } from "../../base/api";
import { useQuery } from "../../core/router";
import { useSession } from "../../core/session";
import {
  Badge,
  Button,
  type Columns,
  EmptyState,
  type Part,
  SearchList,
  SelectField,
  Spinner,
  useLongList,
} from "../../ui";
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

interface Choice {
  value: string;
  /** Offered only to a user who sees costs. */
  costs?: boolean;
}
export interface Situation<Insights> extends Choice {
  label: string | ((insights: Insights) => string);
  explanation?: string;
}
export interface Order extends Choice {
  label: string;
}

interface InsightListProps<Row, Insights> {
  label: string;
  read(filter: InsightFilterInput, stretch: Stretch): Promise<Insights>;
  /** What it reads besides. */
  period?: string;
  situations: Situation<Insights>[];
  orders: Order[];
  placeholder: string;
  note?: string;
  /** Above the situations, and alone while the first answer is awaited. */
  above(insights: Insights | undefined): ReactNode;
  columns(costs: boolean): Columns<Row>;
  empty: string;
  drawer(row: Row, costs: boolean, close: () => void): ReactNode;
}

const EVERYONE = { value: "todos", label: "Todos" };

/** Products or customers: narrowed to a situation, which the address keeps, searched, ordered and opened. */
export function InsightList<
  Row extends { uid: string },
  Insights extends Part<Row> & { situations: Record<string, number> },
>({ situations: all, orders: allOrders, read, period, ...props }: InsightListProps<Row, Insights>) {
  const [query, setQuery] = useQuery();
  const costs = useSession().can("costos.ver");
  const isOffered = (choice: Choice) => costs || !choice.costs;
  const situations = [EVERYONE, ...all.filter(isOffered)];
  const situation: Situation<Insights> = situations.find(each => each.value === query.filtro) ?? EVERYONE;
  const orders = allOrders.filter(isOffered);
  const [order, setOrder] = useState(orders[0]!.value);
  const search = useLongList(
    (query, stretch) => read({ query, situation: situation.value, order }, stretch),
    [situation.value, order, period],
  );
  const [open, setOpen] = useState<Row | null>(null);
  const insights = search.answer;
  const above = props.above(insights);
  if (!insights && !search.error)
    return (
      <>
        {above}
        <Spinner />
      </>
    );
  return (
    <>
      {above}
      {insights && (
        <div className="line">
          {situations.map(({ value, label }) => (
            <Button
              key={value}
              size="sm"
              variant={value === situation.value ? "subtle" : "secondary"}
              aria-pressed={value === situation.value}
              onClick={() => setQuery({ filtro: value === EVERYONE.value ? null : value })}
            >
              {typeof label === "string" ? label : label(insights)}{" "}
              <span className="count">{formatInt(insights.situations[value]!)}</span>
            </Button>
          ))}
        </div>
      )}
      {situation.explanation && <p className="muted">{situation.explanation}</p>}
      <SearchList
        search={search}
        placeholder={props.placeholder}
        filters={
          <>
            <SelectField aria-label="Ordenar" options={orders} value={order} onChange={setOrder} />
            {props.note && <span className="muted small">{props.note}</span>}
          </>
        }
        label={props.label}
        columns={props.columns(costs)}
        rowKey={row => row.uid}
        onOpen={row => setOpen(row)}
        empty={<EmptyState title={props.empty} />}
      />
      {open && props.drawer(open, costs, () => setOpen(null))}
    </>
  );
}
