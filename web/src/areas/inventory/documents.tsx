import { ArrowLeftRight } from "lucide-react";
import { formatDate } from "../../base";
import type { StockDocument } from "../../base/api";
import { call } from "../../core/backend";
import { type Columns, DataTable, EmptyState, LimitNote, Loaded, useLoad } from "../../ui";
import { StockDocumentBadge } from "./labels";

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

export default function StockDocuments() {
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
            empty={
              <EmptyState
                icon={ArrowLeftRight}
                title="Sin movimientos de inventario"
                text="Los ingresos de stock, los conteos y las correcciones aparecen aquí, con su detalle."
              />
            }
          />
        </>
      )}
    </Loaded>
  );
}
