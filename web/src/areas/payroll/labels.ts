import { joined } from "../../base";
import type { PayslipResult, TerminationCause, Terms } from "../../base/api";

export const CONTRACTS: Record<string, string> = {
  indefinido: "Contrato indefinido",
  plazo_fijo: "Plazo fijo u obra",
  sin_contrato: "Sin contrato (sueldo empresarial)",
};

export const CAUSES: Record<TerminationCause, string> = {
  necesidades_empresa: "Necesidades de la empresa (art. 161)",
  desahucio: "Desahucio del empleador (art. 161)",
  renuncia: "Renuncia voluntaria (art. 159 N°2)",
  mutuo_acuerdo: "Mutuo acuerdo (art. 159 N°1)",
  vencimiento_plazo: "Vencimiento del plazo (art. 159 N°4)",
  conclusion_obra: "Conclusión de la obra o faena (art. 159 N°5)",
  muerte: "Muerte del trabajador (art. 159 N°3)",
  art160: "Causal del art. 160 (conducta del trabajador)",
};

/** The authority's book counts the advance among the deductions; a payslip takes it from the net pay. */
export const deductionsLabel = ({ advance }: PayslipResult) =>
  advance > 0 ? "Total descuentos sin anticipo" : "Total descuentos";

/** Null for whoever pays for no health. */
export const healthLabel = ({ health, health_name }: Terms) =>
  health === "isapre" ? joined(" ", "Isapre", health_name) : health === "ninguna" ? null : "Fonasa";

export const isWorkerId = (text: string) => /^[1-9]\d{0,14}$/.test(text);
