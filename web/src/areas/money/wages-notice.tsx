import { Notice } from "../../ui";
import { WAGES_PAID } from "./accounts";
import { NotePayment } from "./write-button";

/** The categories of what the profit counts already, mostly. */
const COUNTED_ELSEWHERE: Record<string, { title: string; hint: string }> = {
  Remuneraciones: {
    title: "¿Es un sueldo con liquidación?",
    hint: "Aquí va un finiquito, o un sueldo que no tiene liquidación.",
  },
  "Impuestos y contribuciones": {
    title: "¿Es el F29 o la renta?",
    hint: "Aquí van la patente, las contribuciones y las multas.",
  },
};

interface OfCategory {
  category?: { name: string };
}

export const countedHint = ({ category }: OfCategory) => COUNTED_ELSEWHERE[category?.name ?? ""]?.hint;

/** Nothing is forbidden: whoever makes no payslips has nowhere else to note a wage. */
export function WagesNotice({ category }: OfCategory) {
  const counted = COUNTED_ELSEWHERE[category?.name ?? ""];
  return (
    counted && (
      <Notice className="wide" tone="warning" title={counted.title}>
        {WAGES_PAID} <NotePayment to="Sueldos e impuestos" />
      </Notice>
    )
  );
}
