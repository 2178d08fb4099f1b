import { CheckCircle2, LockOpen } from "lucide-react";
import { useState } from "react";
import { currentMonth, formatDate, formatMoney, formatMonth } from "../../base";
import type { F29Declared } from "../../base/api";
import { call } from "../../core/backend";
import { Link } from "../../core/router";
import { useSession } from "../../core/session";
import {
  Badge,
  Button,
  Card,
  FormDialog,
  MoneyField,
  ReasonDialog,
  TextField,
  Totals,
  useStoredValue,
  useToast,
} from "../../ui";
import { FINES } from "../money/accounts";
import { NotePayment } from "../money/write-button";
import type { Month } from "./drafts";
import { formCodes, unknownCodes } from "./f29";

/** `unsaved` tells what must be settled before the month can be declared. */
export function TotalCard({ unsaved, ...month }: Month & { unsaved: string | false }) {
  const [declaring, setDeclaring] = useState(false);
  const { period, declared, filed_before, due_date, is_late } = month.view;
  const codes = formCodes(month.view);
  const box = (code: number) => codes[code] ?? 0;
  const unknown = unknownCodes(month.view);
  const amount = (code: number) => (unknown.has(code) ? "Por saber" : formatMoney(box(code)));
  const waits = period >= currentMonth() ? "Podrás marcarlo como declarado cuando termine el mes." : unsaved;
  const badge = declared ? (
    <Badge tone="success">Declarado</Badge>
  ) : unknown.size === 0 ? (
    <Badge>Borrador</Badge>
  ) : (
    <Badge tone="warning">Incompleto</Badge>
  );
  return (
    <Card title={<span className="line">Total a pagar {badge}</span>}>
      <div className="stack">
        <p className="tax-result">{declared ? formatMoney(declared.declared_91) : amount(91)}</p>
        <Totals
          items={[
            { label: "IVA débito", value: amount(538) },
            { label: "− IVA crédito", value: amount(537) },
            { label: "= IVA a pagar", value: amount(89) },
            { label: "+ Retenciones e impuesto único", value: formatMoney(box(595) - box(89) - box(62)) },
            { label: "+ PPM", value: amount(62) },
            box(77) > 0 &&
              !unknown.has(77) && {
                label: "Remanente para el mes siguiente",
                value: formatMoney(box(77)),
                tone: "success",
              },
          ]}
        />
        {is_late ? (
          <small className="text-danger">
            Venció{due_date && ` el ${formatDate(due_date)}`} y sigue en borrador: decláralo en sii.cl y márcalo aquí.
          </small>
        ) : (
          due_date && (
            <small className="muted">Vence el {formatDate(due_date)} (según tu configuración tributaria).</small>
          )
        )}
        {filed_before && (
          <small className="text-warning">
            Lo reabriste después de declarar {formatMoney(filed_before.declared_91)}: márcalo de nuevo al terminar.
          </small>
        )}
        {declared && <Declared {...month} declared={declared} />}
        {month.editable && (
          <Button icon={CheckCircle2} disabled={!!waits} onClick={() => setDeclaring(true)}>
            Ya lo declaré en sii.cl
          </Button>
        )}
        {month.editable && waits && <small className="text-warning">{waits}</small>}
      </div>
      {declaring && <DeclareDialog {...month} onClose={() => setDeclaring(false)} />}
    </Card>
  );
}

function Declared({ view, show, declared }: Month & { declared: F29Declared }) {
  const { can } = useSession();
  const [reopening, setReopening] = useState(false);
  const { payment, unpaid_minor: unpaid, noted_fines_minor: noted } = declared;
  // A fine is paid on top of what was declared, unless it was declared too.
  const onTop = Math.max((payment?.amount_minor ?? 0) + unpaid - declared.declared_91, 0);
  const fine = onTop - noted;
  const declaredFine = declared.declared_91 - (declared.codes[91] ?? 0) - Math.max(noted - onTop, 0);
  const differences = [
    {
      of: "Difiere",
      amount: declared.declared_91 - (view.result.codes[91] ?? 0),
      // What changed since it was declared is no fine.
      why: declaredFine > 0 && <NoteFine period={view.period} amount={declaredFine} />,
    },
    { of: "El remanente difiere", amount: declared.declared_77 - (view.result.codes[77] ?? 0) },
  ];
  return (
    <>
      <div className="box stack tight small">
        <p>
          Declaraste <strong>{formatMoney(declared.declared_91)}</strong>
          {declared.folio && ` · folio ${declared.folio}`}
        </p>
        <p className="muted">
          Remanente declarado: {formatMoney(declared.declared_77)}. Se propone en el F29 del mes siguiente.
        </p>
        {payment && (
          <p className="text-success">
            Pagado el {formatDate(payment.date)}: {formatMoney(payment.amount_minor)}, según lo que traspasaste a
            «Sueldos e impuestos».
          </p>
        )}
        {fine > 0 && (
          <p>
            Pagaste {formatMoney(fine)} más de lo que habías declarado{noted > 0 && " y anotado en Gastos"}.
            <NoteFine period={view.period} amount={fine} />
          </p>
        )}
        {unpaid > 0 && (
          <p>
            {payment ? `Al pagar los ${formatMoney(unpaid)} que faltan, anótalos` : "Al pagarlo, anótalo"} como traspaso
            hacia «Sueldos e impuestos», no como gasto.{" "}
            <NotePayment to="Sueldos e impuestos" amount={unpaid} note={`F29 ${formatMonth(view.period)}`} />
          </p>
        )}
        {differences.map(
          ({ of, amount, why }) =>
            amount !== 0 && (
              <p key={of} className="text-warning">
                {of} del borrador en <span className="nowrap">{formatMoney(amount)}.</span>
                {amount > 0 && why}
              </p>
            ),
        )}
      </div>
      {can("contabilidad.editar") && (
        <Button variant="secondary" icon={LockOpen} onClick={() => setReopening(true)}>
          Reabrir
        </Button>
      )}
      {reopening && (
        <ReasonDialog
          title="Reabrir el F29"
          action="Reabrir"
          danger={false}
          placeholder="Ej. rectifiqué el formulario en sii.cl"
          onSave={async reason => show(await call("reopen_f29", { period: view.period, reason }, view))}
          onClose={() => setReopening(false)}
        >
          Solo si lo vas a rectificar en sii.cl. Mientras esté abierto, su remanente no pasa al mes siguiente.
        </ReasonDialog>
      )}
    </>
  );
}

function NoteFine({ period, amount }: { period: string; amount: number }) {
  const expense = new URLSearchParams({
    cat: "Impuestos y contribuciones",
    detalle: `Multa e intereses del F29 ${formatMonth(period)}`,
    monto: String(amount),
    desde: "Sueldos e impuestos",
  });
  return (
    <>
      {" "}
      {FINES} <Link to={`/gastos?tab=registro&nuevo=1&${expense}`}>Registrar el gasto</Link>
    </>
  );
}

function DeclareDialog({ view, show, onClose }: Month & { onClose(): void }) {
  const toast = useToast();
  const { filed_before: before, result } = view;
  const unknown = unknownCodes(view);
  const drafted = (code: number) => (unknown.has(code) ? null : (result.codes[code] ?? null));
  const [declared91, set91] = useStoredValue(drafted(91) ?? before?.declared_91 ?? null, view);
  const [declared77, set77] = useStoredValue(drafted(77) ?? before?.declared_77 ?? null, view);
  const [folio, setFolio] = useStoredValue("", view);
  const hint = (filed?: number) => filed !== undefined && `La última vez declaraste ${formatMoney(filed)}`;
  const save = async () => {
    show(
      await call(
        "mark_f29_declared",
        {
          period: view.period,
          declared77: declared77 ?? 0,
          declared91: declared91 ?? 0,
          folio: folio.trim() || null,
          seen77: result.codes[77],
          seen91: result.codes[91],
        },
        view,
      ),
    );
    toast("success", "F29 marcado como declarado.");
    onClose();
  };
  return (
    <FormDialog title="Registrar lo que declaraste" action="Marcar como declarado" onSave={save} onClose={onClose}>
      <p className="muted">
        Anota los montos reales del formulario que enviaste: el remanente declarado es el que se reajusta el próximo
        mes. El borrador queda bloqueado; puedes reabrirlo si lo necesitas.
        {before && " Si no rectificaste, escribe los que declaraste la última vez."}
      </p>
      <div className="columns">
        <MoneyField
          label="Total a pagar dentro del plazo (código 91)"
          placeholder="$0"
          hint={hint(before?.declared_91) || "Sin multa ni intereses: esos cuentan cuando anotes el pago."}
          value={declared91}
          onChange={set91}
        />
        <MoneyField
          label="Remanente para el mes siguiente (77)"
          placeholder="$0"
          hint={hint(before?.declared_77)}
          value={declared77}
          onChange={set77}
        />
        <TextField
          className="wide"
          label="Folio del formulario"
          optional
          hint={before?.folio ? `El anterior era ${before.folio}` : "Aparece en el certificado de declaración"}
          maxLength={30}
          value={folio}
          onChange={setFolio}
        />
      </div>
    </FormDialog>
  );
}
