import { Download, File, FileSpreadsheet, FileText, Image } from "lucide-react";
import { useState } from "react";
import { formatBytes, formatMoment, joined } from "../../base";
import type { AttachmentRow } from "../../base/api";
import { backend, call } from "../../core/backend";
import { useSession } from "../../core/session";
import { Button, Drawer, Notice, ReasonDialog, Spinner, useAction, useLoad, useToast } from "../../ui";
import "./documents.css";

export function FileIcon({ type, size = 17 }: { type: string; size?: number }) {
  const Icon = type.startsWith("image/")
    ? Image
    : /sheet|excel|^text\/csv$/.test(type)
      ? FileSpreadsheet
      : /^application\/pdf$|^text\/|word/.test(type)
        ? FileText
        : File;
  return <Icon size={size} className="file-icon" aria-hidden />;
}

interface AttachmentViewerProps {
  document: AttachmentRow;
  onRemoved(): void;
  onClose(): void;
}

/** One document: what it is, how it looks, and what can be done with it. */
export function AttachmentViewer({ document, onRemoved, onClose }: AttachmentViewerProps) {
  const { uid, file_name, mime_type, size_bytes, created_at, created_by } = document;
  const { can } = useSession();
  const [removing, setRemoving] = useState(false);
  const toast = useToast();
  const save = useAction(
    async () => {
      const path = await backend.choosePlace({ to: "save", title: "Guardar una copia del documento", name: file_name });
      if (!path) return;
      await call("export_attachment", { uid, path });
      toast("success", "Copia guardada.");
    },
    { errorAsToast: true },
  );

  const remove = async (reason: string) => {
    await call("archive_attachment", { uid, reason });
    toast("info", "Documento quitado. Queda registrado en la auditoría.");
    onRemoved();
    onClose();
  };
  return (
    <Drawer
      title={file_name}
      subtitle={joined(" por ", `${formatBytes(size_bytes)} · agregado ${formatMoment(created_at)}`, created_by)}
      footer={
        <>
          {can("documentos.quitar") && (
            <Button variant="ghost" onClick={() => setRemoving(true)}>
              Quitar
            </Button>
          )}
          <Button icon={Download} disabled={save.busy} onClick={() => save.run()}>
            {save.busy ? "Guardando…" : "Guardar una copia"}
          </Button>
        </>
      }
      onClose={onClose}
    >
      <div className="stack">
        {document.description && <p className="keep-lines">{document.description}</p>}
        <Preview uid={uid} type={mime_type} name={file_name} />
        {document.sha256 && <small className="faint mono document-digest">SHA-256 {document.sha256}</small>}
      </div>
      {removing && (
        <ReasonDialog
          title="Quitar documento"
          action="Quitar"
          busyAction="Quitando…"
          onSave={remove}
          onClose={() => setRemoving(false)}
        >
          El documento deja de aparecer en las listas, pero no se borra: sigue en tus respaldos y en la auditoría.
        </ReasonDialog>
      )}
    </Drawer>
  );
}

function Preview({ uid, type, name }: { uid: string; type: string; name: string }) {
  const image = useLoad(() => call("attachment_preview", { uid }), [uid]);
  if (image.error) return <Notice tone="danger">{image.error}</Notice>;
  if (image.data === undefined)
    return (
      <div className="document-preview">
        <Spinner />
      </div>
    );
  if (image.data)
    return (
      <div className="document-preview">
        <img src={image.data} alt={name} />
      </div>
    );
  return (
    <div className="document-preview muted">
      <FileIcon type={type} size={40} />
      <p>Vista previa disponible solo para imágenes. Usa “Guardar una copia” para abrirlo con tu programa habitual.</p>
    </div>
  );
}
