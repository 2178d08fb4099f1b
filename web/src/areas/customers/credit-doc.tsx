import { ChevronDown, Paperclip } from "lucide-react";
import { useState } from "react";
import { formatDate, joined } from "../../base";
import type { CreditDocInput, CreditDocStatus } from "../../base/api";
import { Link } from "../../core/router";
import { useSession } from "../../core/session";
import {
  Badge,
  Button,
  DateField,
  DetailList,
  Problem,
  SelectField,
  submits,
  TextArea,
  type Tone,
  TwoLines,
  useAction,
  useSaving,
  useToast,
} from "../../ui";
import { AttachDialog } from "../documents/attach";

const STATUSES: { value: string; label: string; tone: Tone }[] = [
  { value: "pendiente", label: "Pendiente", tone: "neutral" },
  { value: "recibido", label: "Recibido", tone: "warning" },
  { value: "verificado", label: "Verificado", tone: "success" },
  { value: "no_aplica", label: "No aplica", tone: "neutral" },
];

interface DocFormProps {
  /** The uid of the customer. */
  customer: string;
  doc: CreditDocStatus;
  onSave(input: CreditDocInput): Promise<void>;
  onAttached(): void;
}

interface CreditDocRowProps extends DocFormProps {
  open: boolean;
  onToggle(): void;
}

/** One kind of document: closed it says how it stands, open how to get it and what to note down. */
export function CreditDocRow({ open, onToggle, ...form }: CreditDocRowProps) {
  const { doc } = form;
  const { can } = useSession();
  const status = STATUSES.find(({ value }) => value === doc.status)!;
  const known = [
    doc.file_name,
    doc.issued_on && `emitido ${formatDate(doc.issued_on)}`,
    doc.verified_on && `verificado ${formatDate(doc.verified_on)}`,
  ];
  return (
    <div className="credit-doc">
      <button type="button" className="list-row" aria-expanded={open} onClick={onToggle}>
        <ChevronDown size={16} aria-hidden />
        <div className="grow">
          <TwoLines main={doc.label} sub={(doc.file_name || doc.issued_on) && joined(" · ", ...known)} />
        </div>
        {doc.stale && doc.status !== "no_aplica" && <Badge tone="warning">Antiguo</Badge>}
        <Badge tone={status.tone}>{status.label}</Badge>
      </button>
      {open && (
        <div className="box stack">
          <DetailList
            items={[
              { label: "Dónde se obtiene", value: doc.source },
              { label: "Cómo verificarlo", value: doc.verify },
              { label: "Qué mirar", value: doc.look_for },
              doc.fresh_days > 0 && {
                label: "Vigencia sugerida",
                value: `Hasta ${doc.fresh_days} días desde su emisión.`,
              },
              !!doc.attachment_uid && {
                label: "Archivo",
                value: <Link to={`/documentos?ver=${doc.attachment_uid}`}>{doc.file_name || "Ver archivo"}</Link>,
              },
            ]}
          />
          {can("clientes.editar") && <DocForm {...form} />}
        </div>
      )}
    </div>
  );
}

function DocForm({ customer, doc, onSave, onAttached }: DocFormProps) {
  const { can } = useSession();
  const [attaching, setAttaching] = useState(false);
  const [status, setStatus] = useState(doc.status);
  const [issuedOn, setIssuedOn] = useState(doc.issued_on);
  const [verifiedOn, setVerifiedOn] = useState(doc.verified_on);
  const [note, setNote] = useState(doc.note ?? "");
  const input = {
    status,
    attachment_uid: doc.attachment_uid,
    issued_on: issuedOn,
    verified_on: status === "verificado" ? verifiedOn : null,
    note,
  };
  const toast = useToast();
  const { fields, save, busy, written, error } = useSaving(async () => {
    await onSave(input);
    toast("success", "Documento actualizado.");
  });
  const attach = useAction(
    async (uid: string) => {
      const received = status === "pendiente" ? "recibido" : status;
      onAttached();
      await onSave({ ...input, status: received, attachment_uid: uid });
      setStatus(received);
      written.current = false;
    },
    { done: `«${doc.label}» adjuntado.`, errorAsToast: true },
  );
  // Attaching saves the rest too, and a date that cannot be read would be saved as none.
  const chooseFile = ({ form }: HTMLButtonElement) => setAttaching(form!.reportValidity());

  return (
    <>
      <form noValidate className="stack" onSubmit={submits(save)}>
        <div ref={fields} className="columns">
          <SelectField label="Estado" options={STATUSES} value={status} onChange={setStatus} />
          <DateField label="Fecha del documento" optional value={issuedOn} onChange={setIssuedOn} />
          {status === "verificado" && (
            <DateField label="Verificado el" optional value={verifiedOn} onChange={setVerifiedOn} />
          )}
          <TextArea
            className="wide"
            label="Nota"
            optional
            rows={2}
            maxLength={1000}
            placeholder="Ej. código de verificación, quién lo envió, observaciones…"
            value={note}
            onChange={setNote}
          />
        </div>
        <Problem text={error} />
        <div className="actions">
          {can("documentos.subir") && (
            <Button size="sm" variant="secondary" icon={Paperclip} onClick={event => chooseFile(event.currentTarget)}>
              {doc.attachment_uid ? "Reemplazar archivo" : "Subir archivo"}
            </Button>
          )}
          <Button type="submit" size="sm" disabled={busy}>
            Guardar
          </Button>
        </div>
      </form>
      {attaching && (
        <AttachDialog
          link={{ entity: "cliente", uid: customer }}
          onAttached={({ uid }) => attach.run(uid)}
          onClose={() => setAttaching(false)}
        />
      )}
    </>
  );
}
