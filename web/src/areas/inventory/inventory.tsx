import { ArrowLeftRight, ClipboardCheck, Plus } from "lucide-react";
import { navigate } from "../../app/router";
import { useSession } from "../../app/session";
import { Button, ListPage } from "../../ui";
import { StockDocuments } from "./documents";
import { StockPositions } from "./positions";
import { Warehouses } from "./warehouses";

const TABS = [
  { value: "existencias", label: "Existencias" },
  { value: "movimientos", label: "Movimientos" },
  { value: "bodegas", label: "Bodegas" },
] as const;

const CONTENTS = { existencias: StockPositions, movimientos: StockDocuments, bodegas: Warehouses };

export default function InventoryPage() {
  const { can } = useSession();
  return (
    <ListPage
      title="Inventario"
      subtitle="Cuánto tienes, dónde está, cuánto vendes por día y cuándo se te acaba. Cada movimiento queda en el kárdex."
      tabs={TABS}
      actions={can("inventario.ajustar") && (
        <>
          <Button variant="ghost" icon={ArrowLeftRight} onClick={() => navigate("/inventario/transferencia")}>Transferir</Button>
          <Button variant="secondary" icon={ClipboardCheck} onClick={() => navigate("/inventario/ajuste")}>Realizar inventario</Button>
          <Button icon={Plus} onClick={() => navigate("/inventario/ingreso")}>Agregar stock</Button>
        </>
      )}
    >
      {tab => {
        const Content = CONTENTS[tab];
        return <Content />;
      }}
    </ListPage>
  );
}
