import { CalendarCheck } from "lucide-react";
import { addDays, formatDate, formatDayOfMonth, formatMoney, groupBy, sumOf, todayIso } from "../../base";
import type { CalendarItem, CalendarKind } from "../../base/api";
import { call } from "../../core/backend";
import { linkPath } from "../../core/paths";
import { Link } from "../../core/router";
import {
  Badge,
  Card,
  EmptyState,
  Loaded,
  Row,
  Segmented,
  type Tone,
  TwoLines,
  useChosen,
  useFirst,
  useLoad,
} from "../../ui";
import { Flow, LEFT_OUT } from "./amounts";

const KINDS: Record<CalendarKind, { text: string; tone: Tone; sign: 1 | -1 }> = {
  cobro: { text: "Te pagan", tone: "success", sign: 1 },
  pago: { text: "Pagas", tone: "neutral", sign: -1 },
  ingreso_recurrente: { text: "Ingreso recurrente", tone: "info", sign: 1 },
  egreso_recurrente: { text: "Pago recurrente", tone: "warning", sign: -1 },
};
const PERIODS = ["30", "60", "90"].map(value => ({ value, label: `${value} días` }));

export default function CalendarTab() {
  const [days, setDays] = useChosen("dias", PERIODS);
  const calendar = useLoad(() => call("money_calendar", { days: Number(days) }), [days]);
  const total = (sign: number) =>
    formatMoney(sumOf(calendar.data ?? [], item => (KINDS[item.kind].sign === sign ? item.amount_minor : 0)));
  return (
    <>
      <div className="figures">
        <Segmented bare label="Período" options={PERIODS} value={days} onChange={setDays} />
        {calendar.data && (
          <span>
            Entra <strong>{total(1)}</strong> · sale <strong>{total(-1)}</strong>
          </span>
        )}
      </div>
      <p className="muted">
        Lo que ya está anotado hasta el {formatDayOfMonth(addDays(todayIso(), Number(days) - 1))}. {LEFT_OUT}
      </p>
      <Loaded from={calendar}>{items => <Days items={items} />}</Loaded>
      <p className="muted small">Los pagos recurrentes dejan de aparecer cuando registras el gasto de ese período.</p>
    </>
  );
}

function Days({ items }: { items: CalendarItem[] }) {
  if (items.length === 0) {
    return (
      <EmptyState
        icon={CalendarCheck}
        title="Sin cobros ni pagos en este período"
        text="Las ventas a crédito, las compras por pagar y los recurrentes aparecen aquí."
      />
    );
  }
  const days = groupBy(items, item => (item.overdue ? "atrasado" : item.date));
  return (
    <Card flush>
      {[...days].map(([day, entries]) => (
        <Day key={day} day={day} items={entries} />
      ))}
    </Card>
  );
}

function Day({ day, items }: { day: string; items: CalendarItem[] }) {
  const [shown, more] = useFirst(items, 20);
  const [heading, colour] =
    day === "atrasado" ? ["Atrasado", "text-danger"] : day === todayIso() ? ["Hoy", "text-accent"] : [formatDate(day)];
  return (
    <section className="calendar-day">
      <h3 className={colour}>{heading}</h3>
      <div>
        {shown.map(({ kind, label, link, party, overdue, date, amount_minor }, index) => (
          <Row key={index}>
            <span className="calendar-kind">
              <Badge tone={KINDS[kind].tone}>{KINDS[kind].text}</Badge>
            </span>
            <span className="grow">
              <TwoLines
                main={link ? <Link to={linkPath(link)}>{label}</Link> : label}
                sub={overdue ? `${party} · venció ${formatDate(date)}` : party}
              />
            </span>
            <Flow amount={KINDS[kind].sign * amount_minor} />
          </Row>
        ))}
        {more}
      </div>
    </section>
  );
}
