import { ArrowLeftRight } from "lucide-react";
import { useState } from "react";
import { formatDate } from "../../base";
import type { MovedGoods, StockDocument } from "../../base/api";
import { call } from "../../core/backend";
import { type Columns, DataTable, EmptyState, LimitNote, Loaded, Modal, useLoad } from "../../ui";
import { Moved, StockDocumentBadge } from "./labels";

const COLUMNS: Columns<StockDocument> = [
  { key: "number", header: "Número", width: "8rem", render: row => <span className="mono">{row.number}</span> },
  { key: "date", header: "Fecha", width: "7rem", render: row => formatDate(row.date) },
  { key: "kind", header: "Tipo", width: "8.5rem", render: row => <StockDocumentBadge kind={row.kind} /> },
  {
    key: "description",
    header: "Detalle",
    width: "minmax(14rem, 1fr)",
    render: row => <span title={row.description}>{row.description}</span>,
  },
  { key: "lines", header: "Productos", width: "7rem", align: "right", render: row => row.lines },
  { key: "by", header: "Por", width: "9rem", render: row => row.created_by ?? "—" },
];

const GOODS: Columns<MovedGoods> = [
  { key: "name", header: "Producto", width: "minmax(10rem, 1fr)", render: row => row.name },
  {
    key: "quantity",
    header: "Cantidad",
    width: "8rem",
    align: "right",
    render: row => (
      <>
        <Moved qty_milli={row.qty_milli} /> {row.unit}
      </>
    ),
  },
];

function GoodsDialog({ document, onClose }: { document: StockDocument; onClose(): void }) {
  const { uid, number, date, description } = document;
  const goods = useLoad(() => call("stock_document_goods", { uid }), [uid]);
  return (
    <Modal title={number} onClose={onClose}>
      <div className="stack">
        <p className="muted">
          {formatDate(date)} · {description}
        </p>
        <Loaded from={goods}>
          {rows => <DataTable label="Productos" columns={GOODS} rows={rows} rowKey={row => rows.indexOf(row)} />}
        </Loaded>
      </div>
    </Modal>
  );
}

export default function StockDocuments() {
  const [open, setOpen] = useState<StockDocument>();
  const documents = useLoad(() => call("stock_documents"), []);
  return (
    <Loaded from={documents}>
      {rows => (
        <>
          <LimitNote rows={rows} newest={200} />
          <DataTable
            label="Ingresos, ajustes y transferencias"
            columns={COLUMNS}
            rows={rows}
            rowKey={row => row.uid}
            onOpen={row => setOpen(row)}
            empty={
              <EmptyState
                icon={ArrowLeftRight}
                title="Sin movimientos de inventario"
                text="Los ingresos de stock, los conteos y las correcciones aparecen aquí, con su detalle."
              />
            }
          />
          {open && <GoodsDialog document={open} onClose={() => setOpen(undefined)} />}
        </>
      )}
    </Loaded>
  );
}
