import { Notice } from "../../ui";
import { WAGES_PAID } from "./accounts";

export const isWages = (category?: { name: string }) => category?.name === "Remuneraciones";

/** Nothing is forbidden: whoever makes no payslips has nowhere else to note a wage. */
export const WagesNotice = () => (
  <Notice className="wide" tone="warning" title="¿Es un sueldo con liquidación?">
    {WAGES_PAID}
  </Notice>
);
