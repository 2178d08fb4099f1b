import { formatMonth } from "../../base";
import type { PendingPayroll } from "../../base/api";
import { call } from "../../core/backend";
import { useLoad } from "../../ui";
import { NotePayment } from "../money/write-button";

interface Wages {
  period: string;
  of: "Sueldos" | "Anticipo" | "Previred";
  amount: number;
  date?: string | null;
}

const PENDING = {
  Sueldos: "wages_minor",
  Anticipo: "advances_minor",
  Previred: "contributions_minor",
} satisfies Record<string, keyof PendingPayroll>;

const NotePay = ({ period, of, ...payment }: Wages) => (
  <NotePayment to="Sueldos e impuestos" note={`${of} ${formatMonth(period)}`} {...payment} />
);

function NotePending(wages: Wages) {
  const { data } = useLoad(() => call("pending_payroll", { period: wages.period }), [wages.period]);
  if (!data) return null;
  const amount = Math.min(wages.amount, data[PENDING[wages.of]]);
  return amount > 0 ? <NotePay {...wages} amount={amount} /> : <strong>Ya está anotado.</strong>;
}

/** Leads to the payment of what is not noted as paid yet. Only what was emitted is known to be owed. */
export const NoteWages = ({ emitted, ...wages }: Wages & { emitted: boolean }) =>
  emitted ? <NotePending {...wages} /> : <NotePay {...wages} />;
