import { choices } from "../../base";
import type { AllocationBasis, ImportCostKind, ImportStage, TransportMode } from "../../base/api";
import { IMPORT_COST_KINDS, IMPORT_STAGES } from "../../base/tables";

const byName = <Name extends string, Row>(rows: readonly Row[], name: (row: Row) => Name) =>
  Object.fromEntries(rows.map(row => [name(row), row])) as Record<Name, Row>;

export const STAGES = byName(IMPORT_STAGES, row => row.stage);
export const COST_KINDS = byName(IMPORT_COST_KINDS, row => row.kind);

/** The road of an import, from the quotation to the closing. */
export const ROAD: ImportStage[] = IMPORT_STAGES.map(row => row.stage).filter(stage => stage !== "anulada");
export const SET_BY_HAND = ROAD.slice(0, ROAD.indexOf("recibida"));
export const isOpen = (stage: ImportStage) => stage !== "cerrada" && stage !== "anulada";

export const costName = (kind: ImportCostKind) => COST_KINDS[kind].label.toLowerCase();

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
