import { FolderLock, Paperclip } from "lucide-react";
import { useState } from "react";
import { formatBytes, formatLocalDate } from "../../base";
import type { AttachmentRow, Right } from "../../base/api";
import { RECORD_RIGHTS } from "../../base/tables";
import { call } from "../../core/backend";
import { useQuery } from "../../core/router";
import { useSession } from "../../core/session";
import { Button, type Columns, EmptyState, ListPage, SearchList, useLongList, useOpened, withCount } from "../../ui";
import { AttachDialog } from "./attach";
import { AttachmentViewer, FileIcon } from "./viewer";

const KINDS: Record<string, string> = {
  cliente: "Cliente",
  proveedor: "Proveedor",
  producto: "Producto",
  cotizacion: "Cotización",
  venta: "Venta",
  orden_compra: "Orden de compra",
  compra: "Compra",
  gasto: "Gasto",
  importacion: "Importación",
};
const linkedTo = (links: string[]) => links.map(link => KINDS[link.split(":")[0]!] ?? link).join(", ");

const COLUMNS: Columns<AttachmentRow> = [
  {
    key: "name",
    header: "Archivo",
    width: "minmax(16rem, 1.5fr)",
    render: row => (
      <span className="line unbroken">
        <FileIcon type={row.mime_type} />
        {row.file_name}
      </span>
    ),
  },
  { key: "description", header: "Descripción", width: "minmax(7rem, 1fr)", render: row => row.description ?? "—" },
  { key: "links", header: "Vinculado a", width: "9rem", render: row => linkedTo(row.links) || "—" },
  { key: "size", header: "Tamaño", width: "6rem", align: "right", render: row => formatBytes(row.size_bytes) },
  { key: "added", header: "Agregado", width: "7rem", render: row => formatLocalDate(row.created_at) },
];

export default function DocumentsPage() {
  const { can } = useSession();
  const [query, setQuery] = useQuery();
  const [attaching, setAttaching] = useState(false);
  const search = useLongList((query, stretch) =>
    withCount(call("list_attachments", { query, stretch }), call("count_attachments", { query })),
  );
  const open = useOpened(query.ver, uid => call("attachment", { uid })).item;
  const seesAll = Object.values(RECORD_RIGHTS).every(right => can(right as Right));
  const attach = can("documentos.subir") && (
    <Button icon={Paperclip} onClick={() => setAttaching(true)}>
      Adjuntar documento
    </Button>
  );
  return (
    <ListPage
      title="Documentos"
      subtitle="Facturas de proveedores, contratos, fotos de guías… guardados cifrados en tu computador."
      actions={attach}
    >
      <SearchList
        search={search}
        searchLabel="Buscar documentos"
        placeholder="Nombre de archivo o descripción"
        label="Documentos"
        columns={COLUMNS}
        rowKey={row => row.uid}
        onOpen={row => setQuery({ ver: row.uid })}
        empty={
          search.text.trim() ? (
            <EmptyState title="Sin coincidencias" />
          ) : (
            <EmptyState
              icon={FolderLock}
              title={seesAll ? "Aún no tienes documentos" : "No hay documentos que puedas ver"}
              text={
                "Aquí quedan las facturas de proveedores, contratos o fotos, también lo que se adjunta en " +
                "una compra, un gasto, un proveedor o un cliente."
              }
            />
          )
        }
      />
      {open && <AttachmentViewer document={open} onRemoved={search.reload} onClose={() => setQuery({ ver: null })} />}
      {attaching && <AttachDialog onAttached={search.reload} onClose={() => setAttaching(false)} />}
    </ListPage>
  );
}
