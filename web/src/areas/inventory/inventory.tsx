import { ArrowLeftRight, ClipboardCheck, Plus } from "lucide-react";
import { useLoad } from "../../app/hooks";
import { navigate } from "../../app/router";
import { useSession } from "../../app/session";
import { call } from "../../app/shell";
import { Button, ListPage } from "../../ui";
import { PendingDispatches } from "../sales/dispatch";
import { StockDocuments } from "./documents";
import { StockPositions } from "./positions";
import { Warehouses } from "./warehouses";

const CONTENTS = { existencias: StockPositions, movimientos: StockDocuments, bodegas: Warehouses };

export default function InventoryPage() {
  const { can } = useSession();
  const pending = useLoad(() => call("pending_dispatches"), []);
  const tabs = [
    { value: "existencias", label: "Existencias" },
    { value: "despachar", label: "Por despachar", count: pending.data?.length ?? 0 },
    { value: "movimientos", label: "Movimientos" },
    { value: "bodegas", label: "Bodegas" },
  ] as const;
  return (
    <ListPage
      title="Inventario"
      subtitle="Cuánto tienes, dónde está, cuánto vendes por día y cuándo se te acaba. Cada movimiento queda en el kárdex."
      tabs={tabs}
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
    >
      {tab => {
        if (tab === "despachar") return <PendingDispatches pending={pending} />;
        const Content = CONTENTS[tab];
        return <Content />;
      }}
    </ListPage>
  );
}
