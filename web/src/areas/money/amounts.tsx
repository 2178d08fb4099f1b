import { formatDate, formatMoney, joined, neither, todayIso } from "../../base";
import type { MoneyOverview } from "../../base/api";
import { useSession } from "../../core/session";
import { classes } from "../../ui";
import "./money.css";

/** Of every figure about the days to come. */
export function useLeftOut() {
  const { can } = useSession();
  const wages = can("remuneraciones.ver") ? "liquidaciones por emitir" : "sueldos, Previred";
  const taxes = !can("contabilidad.ver") && "el F29";
  return `No incluye ${neither(wages, "finiquitos", taxes, "la renta", "cuotas de préstamos")}.`;
}

/** What the business owes without a document. */
export const owedBesides = ({ duties_minor, loans_minor }: Pick<MoneyOverview, "loans_minor" | "duties_minor">) =>
  joined(
    " y ",
    duties_minor > 0 && `${formatMoney(duties_minor)} en sueldos e impuestos`,
    loans_minor > 0 && `${formatMoney(loans_minor)} en préstamos`,
  );

/** All that it owes and its parts, if some of it has no document. `overdue` tells of the documents. */
export function allOwed(
  owed: Pick<MoneyOverview, "owed_minor" | "loans_minor" | "duties_minor">,
  overdue?: string | false,
) {
  const besides = owedBesides(owed);
  if (!besides) return null;
  const documents = owed.owed_minor - owed.loans_minor - owed.duties_minor;
  const late = overdue ? ` (${overdue})` : "";
  return {
    value: formatMoney(owed.owed_minor),
    hint: joined(" · ", documents > 0 && `${formatMoney(documents)} a proveedores y en gastos${late}`, besides),
  };
}

/** Money that comes in, or goes out when it is below zero. */
export const Flow = ({ amount }: { amount: number }) => (
  <span className={classes("nowrap", amount > 0 && "text-success")}>
    {amount > 0 && "+"}
    {formatMoney(amount)}
  </span>
);

/** What there is; red when it is less than nothing. */
export const Balance = ({ amount }: { amount: number }) => (
  <span className={classes("nowrap", amount < 0 && "text-danger")}>{formatMoney(amount)}</span>
);

/** Beside the money that there is today: what is noted already and counts later, as a post-dated cheque. */
export const laterText = (later_minor: number) =>
  later_minor !== 0 && `${later_minor > 0 ? "+" : ""}${formatMoney(later_minor)} con fecha posterior a hoy`;

/** The day of a payment, with a word if it is still to come. */
export const paymentDay = (date: string) =>
  joined(" · ", formatDate(date), date > todayIso() && "cuenta desde ese día");
