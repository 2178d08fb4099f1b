import type { ComponentProps } from "react";
import { formatMonth, present, type Some } from "../../base";
import { call } from "../../core/backend";
import { Notice, ReasonDialog, useLoad } from "../../ui";

const months = (periods: string[]) => periods.map(formatMonth).join(", ");

interface ReasonToVoidProps extends ComponentProps<typeof ReasonDialog> {
  /** The days on which it and its payments stand in the books. */
  booked: Some<string>;
  /** The days on which it stands in an F29. */
  taxed?: Some<string>;
}

/** Asks why something is voided, and says which months keep it all the same. */
export function ReasonToVoid({ booked, taxed = [], children, ...dialog }: ReasonToVoidProps) {
  const days = { booked: present(booked), taxed: present(taxed) };
  const { closed = [], declared = [] } = useLoad(() => call("settled_months", days), []).data ?? {};
  return (
    <ReasonDialog {...dialog}>
      <div className="stack">
        <p>{children}</p>
        {closed.length > 0 && (
          <Notice tone="warning">
            Los libros de {months(closed)} están cerrados y conservan estas cifras hasta que los reabras.
          </Notice>
        )}
        {declared.length > 0 && (
          <Notice tone="warning">
            El F29 de {months(declared)} ya está declarado y no cambia con esto: revisa si debes rectificarlo.
          </Notice>
        )}
      </div>
    </ReasonDialog>
  );
}
