import { ArrowLeftRight } from "lucide-react";
import { navigate } from "../../app/router";
import { useSession } from "../../app/session";
import { Button, ListPage } from "../../ui";
import { Accounts } from "./accounts-tab";

export default function MoneyPage() {
  const { can } = useSession();
  return (
    <ListPage
      title="Dinero"
      subtitle="Tus cajas, bancos y billeteras: cuánto hay en cada una, qué entró y qué salió."
      actions={
        can("dinero.registrar") && (
          <Button variant="secondary" icon={ArrowLeftRight} onClick={() => navigate("/dinero?tab=cuentas&traspaso=1")}>
            Traspasar
          </Button>
        )
      }
    >
      <Accounts />
    </ListPage>
  );
}
