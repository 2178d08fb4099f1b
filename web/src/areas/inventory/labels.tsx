import { formatQty, pluralQty } from "../../base";
import type { KardexEntry, StockDocumentKind, StockStatus } from "../../base/api";
import { Badge, classes, type Tone } from "../../ui";

const STATUSES: Record<StockStatus, [Tone, string]> = {
  sin_stock: ["danger", "Sin stock"],
  riesgo_quiebre: ["warning", "Riesgo de quiebre"],
  bajo_minimo: ["warning", "Bajo el mínimo"],
  exceso: ["info", "Exceso"],
  sin_movimiento: ["neutral", "Sin movimiento"],
  ok: ["success", "Normal"],
};

const DOCUMENTS: Record<StockDocumentKind, [Tone, string]> = {
  ingreso: ["success", "Ingreso"],
  ajuste: ["warning", "Ajuste"],
  conteo: ["info", "Conteo"],
  transferencia: ["accent", "Transferencia"],
};

const labelled = ([tone, label]: [Tone, string]) => <Badge tone={tone}>{label}</Badge>;

export const StockStatusBadge = ({ status }: { status: StockStatus }) => labelled(STATUSES[status]);
export const StockDocumentBadge = ({ kind }: { kind: StockDocumentKind }) => labelled(DOCUMENTS[kind]);

/** What came in, or went out when it is below zero. */
export const Moved = ({ qty_milli }: { qty_milli: number }) => (
  <span className={qty_milli > 0 ? "text-success" : "text-danger"}>
    {qty_milli > 0 ? "+" : "−"}
    {formatQty(Math.abs(qty_milli))}
  </span>
);

const MOVEMENTS: Record<KardexEntry["kind"], string> = {
  entrada: "Compra",
  salida: "Venta",
  ajuste: "Ajuste",
  transferencia_entrada: "Transferencia (entra)",
  transferencia_salida: "Transferencia (sale)",
  inicial: "Inicial",
};

export function movementLabel({ kind, source_type }: KardexEntry) {
  if (source_type === "ING") return "Ingreso de stock";
  return kind === "entrada" && source_type === "IMP" ? "Importación" : MOVEMENTS[kind];
}

/** Sold and still in the warehouse until it is dispatched. */
export const setAside = ({ on_hand_milli, reserved_milli }: Record<"on_hand_milli" | "reserved_milli", number>) =>
  reserved_milli > 0 && (
    <span className={classes("nowrap", reserved_milli > on_hand_milli && "text-warning")}>
      {pluralQty(reserved_milli, "apartado", "apartados")}
    </span>
  );
