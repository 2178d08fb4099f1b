import { Compass } from "lucide-react";
import { navigate } from "../core/router";
import { Button, EmptyState } from "../ui";

export const UnknownPage = () => (
  <EmptyState
    icon={Compass}
    title="Esta página no existe"
    text="Puede que la dirección haya cambiado o que el registro ya no esté."
    action={<Button onClick={() => navigate("/inicio", true)}>Ir al inicio</Button>}
  />
);
