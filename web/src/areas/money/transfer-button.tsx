import { ArrowLeftRight } from "lucide-react";
import { navigate } from "../../core/router";
import { useSession } from "../../core/session";
import { Button } from "../../ui";

export default function TransferButton() {
  const { can } = useSession();
  return (
    can("dinero.registrar") && (
      <Button variant="secondary" icon={ArrowLeftRight} onClick={() => navigate("/dinero?tab=cuentas&traspaso=1")}>
        Traspasar
      </Button>
    )
  );
}
