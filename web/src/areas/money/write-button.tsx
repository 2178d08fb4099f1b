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

interface NotePaymentProps {
  to: "Sueldos e impuestos" | "Proveedores del exterior" | "Pagos de más a proveedores" | "Pagos de más de clientes";
  /** The money comes from there. */
  incoming?: boolean;
  /** The business's own account, if it is known. */
  account?: string;
  amount?: number;
  /** The supplier or customer whose money it is. */
  party?: string | null;
  /** By which its payment is known later. */
  note?: string;
  /** Today, unless given. */
  date?: string | null;
  children?: string;
}

/** Leads to a transfer between the business and the account of this name outside it. */
export function NotePayment({
  to,
  incoming,
  account,
  amount,
  party,
  note,
  date,
  children = "Anotar el pago",
}: NotePaymentProps) {
  const known = { entra: incoming && 1, propia: account, monto: amount, parte: party, nota: note, fecha: date };
  const more = Object.entries(known).map(([key, value]) => (value ? `&${key}=${encodeURIComponent(value)}` : ""));
  return (
    useSession().can("dinero.registrar") && (
      <Link to={`/dinero?tab=cuentas&traspaso=${encodeURIComponent(to)}${more.join("")}`}>{children}</Link>
    )
  );
}

export const NewRecurringButton = () => (
  <WriteButton variant="secondary" icon={Repeat} to="/dinero?tab=recurrentes&nuevo=1">
    Nuevo recurrente
  </WriteButton>
);
