import { Lock, LockOpen } from "lucide-react";
import { useState } from "react";
import { currentMonth, formatInt, formatLocalDate, formatMoney, formatMonth, joined, plural } from "../../base";
import type { AccountingPeriod } from "../../base/api";
import { call } from "../../core/backend";
import { useSession } from "../../core/session";
import {
  Badge,
  Button,
  type Columns,
  DataTable,
  FormDialog,
  Loaded,
  Notice,
  ReasonDialog,
  useLoad,
  useToast,
} from "../../ui";

const closed = (month: AccountingPeriod) => month.status === "cerrado";

export function Periods() {
  const { can } = useSession();
  const periods = useLoad(() => call("accounting_periods", {}), []);
  const [turning, setTurning] = useState<AccountingPeriod | null>(null);
  const thisMonth = currentMonth();

  const columns: Columns<AccountingPeriod> = [
    {
      key: "month",
      header: "Mes",
      width: "10rem",
      render: month => <strong className="month-name">{formatMonth(month.period)}</strong>,
    },
    {
      key: "status",
      header: "Estado",
      width: "minmax(min-content, 1fr)",
      render: month => <Status month={month} current={month.period === thisMonth} />,
    },
    { key: "entries", header: "Asientos", width: "6rem", align: "right", render: month => formatInt(month.entries) },
    {
      key: "debit",
      header: "Total debe",
      width: "9rem",
      align: "right",
      render: month => formatMoney(month.debit_minor),
    },
    {
      key: "by",
      header: "Cerrado por",
      render: month => (month.closed_at ? joined(" · ", month.closed_by, formatLocalDate(month.closed_at)) : "—"),
    },
    can("contabilidad.editar") && {
      key: "turn",
      header: <span className="sr-only">Acciones</span>,
      width: "9rem",
      align: "right",
      render: month =>
        (closed(month) || month.period < thisMonth) && (
          <Button
            size="sm"
            variant={closed(month) ? "ghost" : "secondary"}
            icon={closed(month) ? LockOpen : Lock}
            onClick={() => setTurning(month)}
          >
            {closed(month) ? "Reabrir" : "Cerrar mes"}
          </Button>
        ),
    },
  ];
  const Dialog = turning && closed(turning) ? Reopening : Closing;
  return (
    <>
      <Notice>
        Al cerrar un mes, sus asientos quedan guardados tal como están y no se pueden agregar asientos manuales con esa
        fecha. Si después registras un documento con fecha de un mes cerrado, aquí verás el aviso para reabrirlo y
        volver a cerrarlo. Aquí se cuentan solo los asientos automáticos.
      </Notice>
      <Loaded from={periods}>
        {months => <DataTable label="Meses" columns={columns} rows={months} rowKey={month => month.period} />}
      </Loaded>
      {turning && <Dialog month={turning} onSaved={periods.set} onClose={() => setTurning(null)} />}
    </>
  );
}

const Status = ({ month, current }: { month: AccountingPeriod; current: boolean }) => (
  <span className="line">
    {closed(month) ? (
      <Badge tone="success">Cerrado</Badge>
    ) : (
      <Badge tone={current ? "info" : "neutral"}>{current ? "En curso" : "Abierto"}</Badge>
    )}
    {month.changed && (
      <Badge tone="danger">
        Cambió después del cierre ({formatMoney(month.current_debit_minor - month.debit_minor)})
      </Badge>
    )}
  </span>
);

interface TurnProps {
  month: AccountingPeriod;
  onSaved(periods: AccountingPeriod[]): void;
  onClose(): void;
}

function Closing({ month: { period, entries, debit_minor }, onSaved, onClose }: TurnProps) {
  const toast = useToast();
  const save = async () => {
    onSaved(await call("close_period", { period }));
    toast("success", "Mes cerrado: sus asientos quedaron guardados.");
    onClose();
  };
  return (
    <FormDialog size="sm" title={`Cerrar ${formatMonth(period)}`} action="Cerrar mes" onSave={save} onClose={onClose}>
      <p>
        {entries === 1 ? "Se guardará" : "Se guardarán"} {plural(entries, "asiento", "asientos")} por{" "}
        {formatMoney(debit_minor)}. Revisa antes el libro diario y el balance de comprobación del mes. Puedes reabrirlo
        después indicando el motivo.
      </p>
    </FormDialog>
  );
}

function Reopening({ month: { period }, onSaved, onClose }: TurnProps) {
  const toast = useToast();
  const save = async (reason: string) => {
    onSaved(await call("reopen_period", { period, reason }));
    toast("success", "Mes reabierto: sus asientos se vuelven a calcular.");
    onClose();
  };
  return (
    <ReasonDialog
      title={`Reabrir ${formatMonth(period)}`}
      action="Reabrir"
      danger={false}
      onSave={save}
      onClose={onClose}
    >
      Los asientos guardados al cerrar quedan sin efecto (no se borran) y el mes vuelve a calcularse desde los
      documentos.
    </ReasonDialog>
  );
}
