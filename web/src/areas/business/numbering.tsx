import { useState } from "react";
import { formatInt } from "../../base";
import type { SequenceRow } from "../../base/api";
import { call } from "../../core/backend";
import { useSession } from "../../core/session";
import { Button, Card, FormDialog, Loaded, Table, TextField, useLoad, useToast, WholeField } from "../../ui";

/** The program numbers these; the others have a sequence and no document. */
const MADE = "VEN FV COT PAG EGR GAS OC REC COM AJU TRA ING ENV IMP".split(" ");

const sample = (prefix: string, next: number, width: number) => `${prefix}-${String(next).padStart(width, "0")}`;

export default function Numbering() {
  const { can } = useSession();
  const [changing, setChanging] = useState<SequenceRow>();
  const sequences = useLoad(() => call("sequences"), []);
  return (
    <Card flush title="Numeración de documentos" subtitle="Correlativos internos de ORVANE. No son folios tributarios.">
      <Loaded from={sequences}>
        {rows => (
          <Table
            rows={rows.filter(row => MADE.includes(row.doc_type))}
            rowKey={row => row.doc_type}
            columns={[
              { key: "name", header: "Documento", render: row => row.name },
              {
                key: "prefix",
                header: "Prefijo",
                width: "6rem",
                render: row => <span className="mono">{row.prefix}</span>,
              },
              {
                key: "next",
                header: "Próximo número",
                width: "11rem",
                render: row => <span className="mono">{sample(row.prefix, row.next_number, row.width)}</span>,
              },
              { key: "used", header: "Usados", width: "6rem", align: "right", render: row => formatInt(row.last_used) },
              can("config.editar") && {
                key: "change",
                header: "",
                width: "6rem",
                align: "right",
                render: row => (
                  <Button variant="ghost" size="sm" onClick={() => setChanging(row)}>
                    Cambiar
                  </Button>
                ),
              },
            ]}
          />
        )}
      </Loaded>
      {changing && (
        <SequenceDialog sequence={changing} onSaved={sequences.reload} onClose={() => setChanging(undefined)} />
      )}
    </Card>
  );
}

function SequenceDialog({ sequence, onSaved, onClose }: { sequence: SequenceRow; onSaved(): void; onClose(): void }) {
  const [prefix, setPrefix] = useState(sequence.prefix);
  const [next, setNext] = useState<number | null>(sequence.next_number);
  const [width, setWidth] = useState<number | null>(sequence.width);
  const toast = useToast();
  const length = width || 6;

  async function save() {
    await call("update_sequence", { docType: sequence.doc_type, prefix, nextNumber: next ?? 0, width: length });
    toast("success", "Numeración actualizada.");
    onSaved();
    onClose();
  }
  return (
    <FormDialog size="sm" title={`Numeración: ${sequence.name}`} action="Guardar" onSave={save} onClose={onClose}>
      <TextField
        label="Prefijo"
        value={prefix}
        maxLength={6}
        onChange={text => setPrefix(text.toUpperCase())}
        autoFocus
      />
      <div className="columns">
        <WholeField
          label="Próximo número"
          hint={`Debe ser mayor que ${sequence.last_used}`}
          value={next}
          onChange={setNext}
          maxLength={15}
        />
        <WholeField label="Dígitos" hint="Entre 3 y 12" value={width} onChange={setWidth} maxLength={2} />
      </div>
      <p className="box">
        Así se verá el próximo: <strong className="mono">{sample(prefix || "?", next ?? 0, length)}</strong>
      </p>
      <small className="muted">
        Nunca se puede volver a un número ya usado: así no hay documentos internos repetidos.
      </small>
    </FormDialog>
  );
}
