import { Fragment, type ReactNode, useRef } from "react";
import { formatLocalDate, formatMoney, formatMonth, formatPpm, groupDigits, joined, plainDecimal } from "../../base";
import type { F29Box, F29Source, F29View } from "../../base/api";
import { F29_FORM } from "../../base/tables";
import { Link, navigate } from "../../core/router";
import { Badge, Button, Card, useUnreadable } from "../../ui";
import { CodeLine, CopyCodes, explanations, type Month, NoteList, useTyped, Warnings } from "./drafts";
import { F29_BOXES, formCodes } from "./f29";
import { InputsCard } from "./f29-inputs";
import { TotalCard } from "./f29-total";
import { RegisterButtons } from "./register-tab";

export function F29Tab(month: Month) {
  const { view } = month;
  const typed = useTyped(view.inputs);
  const fields = useRef<HTMLDivElement>(null);
  const unreadable = useUnreadable(fields);
  const unsaved = unreadable
    ? "Corrige primero el dato que no se puede leer."
    : typed.changed && "Tienes cambios sin guardar.";
  const notes = [...view.result.notes, ...view.checks];
  const ways = [
    notes.some(note => note.code === 62 && note.severity === "falta") && (
      <GoTo key="rate" to={`tab=configuracion&periodo=${view.period}`}>
        Ingresar la tasa de PPM
      </GoTo>
    ),
    view.remnant_waits_in && (
      <GoTo key="remnant" to={`tab=f29&periodo=${view.remnant_waits_in}`}>
        Ver el F29 de {formatMonth(view.remnant_waits_in)}
      </GoTo>
    ),
  ].filter(Boolean);
  return (
    <>
      <div className="with-side tax-form">
        <div ref={fields} className="stack">
          <Warnings
            title={view.result.complete ? "Revisa antes de declarar" : "Falta información para completar el borrador"}
            notes={notes}
            actions={ways.length > 0 && ways}
          />
          <SourcesCard {...month} />
          <FormCard view={view} />
          <InputsCard {...month} typed={typed} />
          <Card title="Cómo se calcula">
            <div className="stack tight small muted">
              <p>
                <strong>Débito</strong>: IVA de tus facturas, boletas y notas de débito, menos el de tus notas de
                crédito.
              </p>
              <p>
                <strong>Crédito</strong>: IVA de las facturas de compra con derecho, de tus importaciones (DIN) y el
                remanente del mes anterior reajustado.
              </p>
              <p>
                <strong>PPM</strong>: tus ingresos netos del mes × la tasa de tu empresa.
              </p>
              <p>Las boletas que recibes y las compras sin derecho a crédito no rebajan el IVA.</p>
              <p>
                El borrador no trae los impuestos adicionales, como el de las bebidas, ni el IVA anticipado de la harina
                o la carne.
              </p>
              <NoteList notes={explanations(notes)} />
              <p className="faint">
                Borrador referencial según las instrucciones del F29 del SII. Revísalo con tu contador: ORVANE no
                declara ni envía nada.
              </p>
            </div>
          </Card>
        </div>
        <aside className="stack sticky">
          <TotalCard {...month} unsaved={unsaved} />
        </aside>
      </div>
    </>
  );
}

const GoTo = ({ to, children }: { to: string; children: ReactNode }) => (
  <Button size="sm" variant="secondary" onClick={() => navigate(`/contabilidad?${to}`)}>
    {children}
  </Button>
);

function sourceText({ direction, source, rows, file_name, imported_at }: F29Source) {
  if (source === "rcv")
    return joined(
      " · ",
      `${groupDigits(rows)} documento(s)`,
      file_name,
      imported_at && `importado el ${formatLocalDate(imported_at)}`,
      "lo que anotes después en ORVANE no entra aquí",
    );
  return direction === "venta"
    ? "Ventas documentadas en ORVANE (factura, boleta, nota de crédito)."
    : "Compras, gastos con IVA e IVA real de importaciones registrados en ORVANE.";
}

function SourcesCard(month: Month) {
  const { sources, docs, period } = month.view;
  return (
    <Card
      title="De dónde salen los datos"
      subtitle={
        "Para que coincida con el SII, importa el registro que descargas en sii.cl: " +
        "Servicios online → IVA → Registro de Compras y Ventas → Descargar detalles."
      }
    >
      <div className="stack tight">
        <div className="tax-sources">
          {sources.map(side => (
            <div key={side.direction} className="box stack tight">
              <div className="line">
                <strong>{side.direction === "venta" ? "Ventas" : "Compras"}</strong>
                {side.source === "rcv" ? (
                  <Badge tone="success">Registro del SII</Badge>
                ) : (
                  <Badge>Datos de ORVANE</Badge>
                )}
              </div>
              <small className="muted grow">{sourceText(side)}</small>
              {month.editable && (
                <div className="line">
                  <RegisterButtons {...month} direction={side.direction} size="sm" />
                </div>
              )}
            </div>
          ))}
        </div>
        <Link className="small" to={`/contabilidad?tab=registro&periodo=${period}`}>
          {docs.length === 1 ? "Ver el documento del mes" : `Ver los ${groupDigits(docs.length)} documentos del mes`}
        </Link>
      </div>
    </Card>
  );
}

function boxText({ kind }: F29Box, value: number) {
  if (kind === "rate") return formatPpm(value, 3);
  if (kind === "flag") return "Sí";
  return kind === "count" ? groupDigits(value) : formatMoney(value);
}

function FormCard({ view }: { view: F29View }) {
  const { period } = view;
  const codes = formCodes(view);
  const sections = F29_FORM.sections
    .map(({ title, boxes }) => ({ title, boxes: boxes.filter(box => box.code in codes) }))
    .filter(({ title, boxes }) => title && boxes.length > 0);
  const copied = F29_BOXES.filter(({ code }) => codes[code] || code === 89 || code === 91)
    .sort((a, b) => a.code - b.code)
    .map(({ code, label, kind }) => [code, label, plainDecimal(codes[code] ?? 0, kind === "rate" ? 4 : 0)]);
  return (
    <Card
      title={`Formulario 29 · ${formatMonth(period)}`}
      subtitle="Los códigos que ORVANE completa; otras operaciones se agregan en sii.cl."
      actions={
        <CopyCodes
          title={`F29 ${period}`}
          rows={copied}
          done="Códigos copiados: pégalos en una planilla o tenlos a mano al llenar el F29 en sii.cl."
        />
      }
    >
      {sections.map(({ title, boxes }) => (
        <Fragment key={title}>
          <h3 className="tax-section">{title}</h3>
          <dl className="tax-codes">
            {boxes.map(box => (
              <CodeLine
                key={box.code}
                code={box.code}
                label={(box.kind === "subtracted" ? "− " : "") + box.label}
                strong={box.kind === "total"}
                className={box.code === 91 ? "to-pay" : undefined}
              >
                {boxText(box, codes[box.code]!)}
              </CodeLine>
            ))}
          </dl>
        </Fragment>
      ))}
    </Card>
  );
}
