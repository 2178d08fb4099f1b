import { ArrowLeftRight, Repeat } from "lucide-react";
import type { ComponentProps } from "react";
import type { FixedPath } from "../../core/paths";
import { navigate } from "../../core/router";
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

export const NewRecurringButton = () => (
  <WriteButton variant="secondary" icon={Repeat} to="/dinero?tab=recurrentes&nuevo=1">
    Nuevo recurrente
  </WriteButton>
);
