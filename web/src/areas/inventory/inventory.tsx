import { ArrowLeftRight, ClipboardCheck, Plus } from "lucide-react";
import { navigate } from "../../core/router";
import { useSession } from "../../core/session";
import { Button, SharedPage } from "../../ui";

export default function InventoryPage() {
  const { can } = useSession();
  return (
    <SharedPage
      screen="inventario"
      title="Inventario"
      subtitle={
        "Cuánto tienes, dónde está, cuánto vendes por día y cuándo se te acaba. " +
        "Cada movimiento queda en el kárdex."
      }
      actions={
        can("inventario.ajustar") && (
          <>
            <Button variant="ghost" icon={ArrowLeftRight} onClick={() => navigate("/inventario/transferencia")}>
              Transferir
            </Button>
            <Button variant="secondary" icon={ClipboardCheck} onClick={() => navigate("/inventario/ajuste")}>
              Realizar inventario
            </Button>
            <Button icon={Plus} onClick={() => navigate("/inventario/ingreso")}>
              Agregar stock
            </Button>
          </>
        )
      }
    />
  );
}
