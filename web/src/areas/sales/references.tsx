import { Archive } from "lucide-react";
import { useState } from "react";
import { newKey } from "../../base";
import type { ReferenceKindRow } from "../../base/api";
import { call } from "../../core/backend";
import {
  Button,
  Card,
  IconButton,
  type LineColumn,
  LineEditor,
  Modal,
  NewName,
  Row,
  SelectField,
  useAction,
  useLoad,
} from "../../ui";
import type { TypedReference } from "./draft";
import { referenceKindLabel } from "./texts";

const NEW_KIND = "+";

interface ReferencesCardProps {
  references: TypedReference[];
  onChange(references: TypedReference[]): void;
}

/** The customer's documents that a sale answers to, and where the order came from. */
export function ReferencesCard({ references, onChange }: ReferencesCardProps) {
  const kinds = useLoad(() => call("reference_kinds"), []);
  const [managing, setManaging] = useState(false);
  const columns: LineColumn<TypedReference>[] = [
    {
      key: "kind",
      header: "Tipo",
      width: "13rem",
      render: (reference, change) => (
        <KindCell
          kind={reference.kind}
          kinds={kinds.data ?? []}
          onKinds={kinds.set}
          onChange={kind => change({ kind })}
        />
      ),
    },
    { kind: "text", field: "folio", header: "N.º o folio", width: "9rem", placeholder: "Ej. 4500012345" },
    { kind: "date", field: "date", header: "Fecha", width: "9.5rem" },
    { kind: "text", field: "note", header: "Detalle", placeholder: "Opcional" },
  ];
  const kind = references.length === 0 ? "801" : "HES";
  const blank = () => ({ key: newKey(), kind, folio: "", date: null, note: "" });
  return (
    <Card
      flush
      title="Referencias"
      subtitle="Orden de compra, HES, guía de despacho, pedido de internet o un tipo tuyo."
      actions={
        <Button size="sm" variant="ghost" onClick={() => setManaging(true)}>
          Tipos
        </Button>
      }
    >
      <LineEditor
        label="Referencias"
        columns={columns}
        lines={references}
        onChange={onChange}
        lineName={reference => referenceKindLabel(reference.kind)}
        blank={blank}
        addLabel="Agregar referencia"
        empty="Si tu cliente te dio una orden de compra, una HES o el número de un pedido por internet, anótalo aquí."
      />
      {managing && <OwnKindsDialog kinds={kinds.data ?? []} onKinds={kinds.set} onClose={() => setManaging(false)} />}
    </Card>
  );
}

interface KindsProps {
  kinds: ReferenceKindRow[];
  onKinds(kinds: ReferenceKindRow[]): void;
}

/** Creates a kind, and answers its code. */
async function createKind(label: string, onKinds: KindsProps["onKinds"]) {
  const kinds = await call("add_reference_kind", { label });
  onKinds(kinds);
  return kinds.reduce((newest, kind) => ((kind.custom_id ?? 0) > (newest.custom_id ?? 0) ? kind : newest)).code;
}

function KindCell({ kind, kinds, onKinds, onChange }: KindsProps & { kind: string; onChange(kind: string): void }) {
  const [creating, setCreating] = useState<boolean>();
  async function create(label: string) {
    onChange(await createKind(label, onKinds));
    setCreating(false);
  }
  if (creating)
    return (
      <NewName
        aria-label="Nuevo tipo"
        placeholder="Nombre del nuevo tipo"
        maxLength={40}
        onCreate={create}
        onBack={() => setCreating(false)}
      />
    );
  const options = kinds.map(({ code, label }) => ({ value: code, label }));
  if (!options.some(option => option.value === kind)) options.unshift({ value: kind, label: referenceKindLabel(kind) });
  return (
    <SelectField
      className="sale-kind"
      aria-label="Tipo"
      autoFocus={creating === false}
      options={[...options, { value: NEW_KIND, label: "+ Nuevo tipo…" }]}
      value={kind}
      onChange={value => (value === NEW_KIND ? setCreating(true) : onChange(value))}
    />
  );
}

function OwnKindsDialog({ kinds, onKinds, onClose }: KindsProps & { onClose(): void }) {
  const own = kinds.filter(kind => kind.custom_id !== null);
  const archive = useAction(async (id: number) => onKinds(await call("archive_reference_kind", { id })), {
    errorAsToast: true,
  });
  return (
    <Modal
      size="sm"
      title="Tipos de referencia propios"
      onClose={onClose}
      footer={
        <Button variant="secondary" onClick={onClose}>
          Cerrar
        </Button>
      }
    >
      <div className="stack">
        <p className="muted">
          Ya vienen la orden de compra, la HES, las guías y los pedidos por internet, mensajería y redes sociales. Crea
          aquí los tuyos: una cadena de tiendas, una feria, un local.
        </p>
        <NewName label="Nuevo tipo" maxLength={40} onCreate={label => createKind(label, onKinds)} />
        {own.length === 0 && <p className="muted">Aún no tienes tipos propios.</p>}
        <div>
          {own.map(({ custom_id, label }) => (
            <Row key={custom_id}>
              <span className="grow">{label}</span>
              <IconButton
                icon={Archive}
                label={`Archivar ${label}`}
                disabled={archive.busy}
                onClick={() => archive.run(custom_id!)}
              />
            </Row>
          ))}
        </div>
        <p className="small muted">Archivar no cambia los documentos que ya lo usan.</p>
      </div>
    </Modal>
  );
}
