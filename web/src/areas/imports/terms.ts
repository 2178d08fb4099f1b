import { choices } from "../../base";
import type { AllocationBasis, ImportCostKind, ImportDetail, ImportStage, TransportMode } from "../../base/api";
import { IMPORT_COST_KINDS, IMPORT_STAGES } from "../../base/tables";

const byName = <Name extends string, Row>(rows: readonly Row[], name: (row: Row) => Name) =>
  Object.fromEntries(rows.map(row => [name(row), row])) as Record<Name, Row>;

export const STAGES = byName(IMPORT_STAGES, row => row.stage);
export const COST_KINDS = byName(IMPORT_COST_KINDS, row => row.kind);

/** The road of an import, from the quotation to the closing. */
export const ROAD: ImportStage[] = IMPORT_STAGES.map(row => row.stage).filter(stage => stage !== "anulada");
export const SET_BY_HAND = ROAD.slice(0, ROAD.indexOf("recibida"));
export const isOpen = (stage: ImportStage) => stage !== "cerrada" && stage !== "anulada";

/**
 * The stages that the import has been through, and since when. Going back takes back those that came after; a payment
 * that is told late comes from no stage and moves nothing.
 */
export function reachedStages({ created_at, stage_history }: Pick<ImportDetail, "created_at" | "stage_history">) {
  const reached = new Map<ImportStage, string>([["cotizacion", created_at]]);
  for (const { from_stage, to_stage, changed_at } of stage_history) {
    if (from_stage) for (const later of ROAD.slice(ROAD.indexOf(to_stage))) reached.delete(later);
    reached.set(to_stage, changed_at);
  }
  return reached;
}

/** As a sentence goes on with it. */
export function costName(kind: ImportCostKind) {
  const { label } = COST_KINDS[kind];
  return label.startsWith("IVA") ? label : label.toLowerCase();
}

export const TRANSPORTS: Record<TransportMode, string> = {
  maritimo: "Marítimo",
  aereo: "Aéreo",
  terrestre: "Terrestre",
  courier: "Courier",
  multimodal: "Multimodal",
};

export const BASES: Record<AllocationBasis, string> = {
  valor: "Por valor",
  peso: "Por peso",
  volumen: "Por volumen",
  unidades: "Por unidades",
};

/** No form asks for volumes, so that basis is offered only to whoever has it already. */
export const basisChoices = (current: AllocationBasis | null) =>
  choices(BASES).filter(({ value }) => value !== "volumen" || current === value);

export const signed = (days: number) => (days > 0 ? `+${days}` : days < 0 ? `−${-days}` : "0");
