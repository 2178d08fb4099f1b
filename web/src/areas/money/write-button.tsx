import { ArrowLeftRight, Repeat } from "lucide-react";
import type { ComponentProps } from "react";
import type { FixedPath } from "../../core/paths";
import { Link, navigate } from "../../core/router";
import { useSession } from "../../core/session";
import { Button } from "../../ui";

/** A button for those who may record money. It leads to an address, or does what `onClick` says. */
export function WriteButton({ to, ...button }: ComponentProps<typeof Button> & { to?: FixedPath }) {
  return useSession().can("dinero.registrar") && <Button onClick={to && (() => navigate(to))} {...button} />;
}

export const TransferButton = () => (
  <WriteButton variant="secondary" icon={ArrowLeftRight} to="/dinero?tab=cuentas&traspaso=1">
    Traspasar
  </WriteButton>
);

/** Leads to a transfer out of the business, to the account of this name. */
export const NotePayment = ({ to }: { to: "Sueldos e impuestos" | "Proveedores del exterior" }) =>
  useSession().can("dinero.registrar") && (
    <Link to={`/dinero?tab=cuentas&traspaso=${encodeURIComponent(to)}`}>Anotar el pago</Link>
  );

export const NewRecurringButton = () => (
  <WriteButton variant="secondary" icon={Repeat} to="/dinero?tab=recurrentes&nuevo=1">
    Nuevo recurrente
  </WriteButton>
);
