import type { ComponentProps } from "react";
import { currentMonth, formatMonth, present, type Some } from "../../base";
import type { TaxDirection } from "../../base/api";
import { call } from "../../core/backend";
import { Notice, ReasonDialog, useLoad } from "../../ui";

const months = (periods: string[]) => periods.map(formatMonth).join(", ");

/** None for no month. */
const closedBooks = (periods: string[]) =>
  periods.length > 0 && `Los libros de ${months(periods)} están cerrados y conservan sus cifras hasta que los reabras.`;

/** The same for what is about to be saved, on the days on which it will stand in the books. */
export async function closedNote(booked: Some<string>) {
  return closedBooks((await call("settled_months", { booked: present(booked), taxed: [] })).closed);
}

const declaredText = (periods: string[], remedy: string) =>
  `El F29 de ${months(periods)} ya está declarado y no cambia con esto: ${remedy}`;

const FROM_REGISTER = "su IVA es el del registro del SII que importaste.";

interface SettledNoticeProps {
  day: string | null;
  taxed?: boolean;
  direction?: TaxDirection;
}

/** What follows from the day of a document that is being written. Of the current month nothing does. */
export function SettledNotice({ day, taxed = true, direction = "compra" }: SettledNoticeProps) {
  const days = day && day < currentMonth() ? [day] : [];
  const asked = { booked: days, taxed: taxed ? days : [], direction };
  const { data } = useLoad(async () => (days.length > 0 ? call("settled_months", asked) : null), [day, taxed]);
  if (!data || days.length === 0) return null;
  return (
    <>
      {data.closed.length > 0 && <Notice tone="warning">{closedBooks(data.closed)}</Notice>}
      {data.declared.length > 0 && (
        <Notice tone="warning">
          {declaredText(
            data.declared,
            data.imported.length > 0 ? FROM_REGISTER : "si hay algo que hacer con su IVA, ahí lo verás después.",
          )}
        </Notice>
      )}
    </>
  );
}

/** When it was undone, and when it was only noted wrongly. */
const REMEDIES: Record<TaxDirection, [undone: string, misnoted: string]> = {
  venta: [
    "si la venta se deshizo, emite en el SII una nota de crédito con fecha de hoy, que rebaja el IVA de este mes, " +
      "y agrégala a mano a su F29 (tipo 61) si no importas el registro de ventas",
    "regístrala de nuevo con el mismo documento",
  ],
  compra: [
    "si el proveedor anuló su factura, agrega su nota de crédito (tipo 61) al F29 del mes en que la recibas",
    "regístrala de nuevo",
  ],
};

function remedyOf(direction: TaxDirection, imported: boolean) {
  const [undone, misnoted] = REMEDIES[direction];
  const then = imported ? FROM_REGISTER : "ese F29 te dirá si debes rectificarlo.";
  return `${undone}; si solo estaba mal anotada, ${misnoted}: ${then}`;
}

interface ReasonToVoidProps extends ComponentProps<typeof ReasonDialog> {
  /** The days on which it and its payments stand in the books. */
  booked: Some<string>;
  /** The days on which it stands in an F29, and on which side of it. */
  taxed?: Some<string>;
  direction?: TaxDirection;
  /** An F29 that was declared before is without it. */
  notedAt?: string;
}

/** Asks why something is voided, and says which months keep it all the same. */
export function ReasonToVoid({
  booked,
  taxed = [],
  direction = "compra",
  notedAt,
  children,
  ...dialog
}: ReasonToVoidProps) {
  const days = { booked: present(booked), taxed: present(taxed), notedAt, direction };
  const {
    closed = [],
    declared = [],
    late = [],
    imported = [],
  } = useLoad(() => call("settled_months", days), []).data ?? {};
  return (
    <ReasonDialog {...dialog}>
      <div className="stack">
        <p>{children}</p>
        {closed.length > 0 && <Notice tone="warning">{closedBooks(closed)}</Notice>}
        {declared.length > 0 && (
          <Notice tone="warning">{declaredText(declared, remedyOf(direction, imported.length > 0))}</Notice>
        )}
        {late.length > 0 && (
          <Notice tone="warning">
            Lo anotaste después de declarar el F29 de {months(late)}. Si lo agregaste a mano al de otro mes, quítalo
            allá; si corregía uno que ya declaraste, ese F29 te dirá qué hacer con su IVA.
          </Notice>
        )}
      </div>
    </ReasonDialog>
  );
}
