import { Paperclip } from "lucide-react";
import { useState } from "react";
import { formatBytes } from "../../base";
import type { AttachmentRow, EntityRef } from "../../base/api";
import { backend, call, type Place } from "../../core/backend";
import { useSession } from "../../core/session";
import { Button, Card, FormDialog, Loaded, Row, TextArea, useLoad, useToast } from "../../ui";
import { AttachmentViewer, FileIcon } from "./viewer";

interface AttachDialogProps {
  /** The record that the file belongs to. */
  link?: EntityRef;
  onAttached(document: AttachmentRow): void;
  onClose(): void;
}

/** The one way to add a file. */
export function AttachDialog({ link, onAttached, onClose }: AttachDialogProps) {
  const [path, setPath] = useState<Place | null>(null);
  const [description, setDescription] = useState("");
  const toast = useToast();

  const choose = async () => {
    const chosen = await backend.choosePlace({ to: "open", title: "Elegir un documento para adjuntar" });
    if (chosen) setPath(chosen);
  };
  const attach = async () => {
    const document = await call("add_attachment", { path: path!, description: description || null, link });
    toast("success", `${document.file_name} quedó guardado y cifrado.`);
    onAttached(document);
    onClose();
  };
  return (
    <FormDialog title="Adjuntar documento" action="Adjuntar" disabled={!path} onSave={attach} onClose={onClose}>
      <div className="line">
        <Button variant="secondary" onClick={choose}>
          Elegir archivo…
        </Button>
        <span className={path ? "breaks grow" : "muted"}>{path?.name ?? "Ningún archivo elegido"}</span>
      </div>
      <TextArea
        label="Descripción"
        optional
        placeholder="Ej. factura del proveedor, contrato de arriendo, foto de la guía de despacho"
        maxLength={500}
        value={description}
        onChange={setDescription}
        hint={
          "Máximo 50 MB. El archivo se guarda cifrado en la carpeta de tu negocio y se incluye en los respaldos." +
          (link ? "" : " Lo verán todos los usuarios que ven documentos.")
        }
      />
    </FormDialog>
  );
}

/** The documents of one record, on its page. */
export function AttachmentsPanel(link: EntityRef) {
  const { can } = useSession();
  return can("documentos.ver") && <Documents {...link} />;
}

function Documents({ entity, uid }: EntityRef) {
  const { can } = useSession();
  const link = { entity, uid };
  const documents = useLoad(() => call("list_attachments", { query: "", link }), [entity, uid]);
  const [attaching, setAttaching] = useState(false);
  const [open, setOpen] = useState<AttachmentRow | null>(null);
  const attach = can("documentos.subir") && (
    <Button variant="ghost" size="sm" icon={Paperclip} onClick={() => setAttaching(true)}>
      Adjuntar
    </Button>
  );
  return (
    <Card title="Documentos" actions={attach}>
      <Loaded from={documents}>
        {rows =>
          rows.length === 0 ? (
            <p className="muted">Sin documentos adjuntos.</p>
          ) : (
            <div>
              {rows.map(document => (
                <Row key={document.uid} onClick={() => setOpen(document)}>
                  <FileIcon type={document.mime_type} />
                  <span className="grow document-name">{document.file_name}</span>
                  <span className="muted nowrap">{formatBytes(document.size_bytes)}</span>
                </Row>
              ))}
            </div>
          )
        }
      </Loaded>
      {open && <AttachmentViewer document={open} onRemoved={documents.reload} onClose={() => setOpen(null)} />}
      {attaching && <AttachDialog link={link} onAttached={documents.reload} onClose={() => setAttaching(false)} />}
    </Card>
  );
}
