import { Plus } from "lucide-react";
import { useState } from "react";
import { formatMoney, joined, plural } from "../../base";
import type { WarehouseSummary } from "../../base/api";
import { call } from "../../core/backend";
import { useSession } from "../../core/session";
import {
  Badge,
  Button,
  Card,
  Checkbox,
  FormDialog,
  Loaded,
  Row,
  TextField,
  TwoLines,
  useAction,
  useLoad,
  useToast,
} from "../../ui";

export default function Warehouses() {
  const { can } = useSession();
  const warehouses = useLoad(() => call("warehouses"), []);
  const [editing, setEditing] = useState<WarehouseSummary | "new" | null>(null);
  const [promoting, setPromoting] = useState<WarehouseSummary | null>(null);
  const changes = can("inventario.ajustar");
  return (
    <>
      <Card
        flush
        title="Bodegas"
        subtitle={
          "Las ventas descuentan y las compras ingresan en la bodega principal. " +
          "Mueve stock entre bodegas con una transferencia."
        }
        actions={
          changes && (
            <Button size="sm" variant="secondary" icon={Plus} onClick={() => setEditing("new")}>
              Nueva bodega
            </Button>
          )
        }
      >
        <Loaded from={warehouses}>
          {list =>
            list.map(warehouse => (
              <WarehouseRow
                key={warehouse.uid}
                warehouse={warehouse}
                onChanged={warehouses.set}
                onRename={changes ? () => setEditing(warehouse) : undefined}
                onPromote={() => setPromoting(warehouse)}
              />
            ))
          }
        </Loaded>
      </Card>
      <StockRules />
      {promoting && <MakeDefault warehouse={promoting} onClose={() => setPromoting(null)} onSaved={warehouses.set} />}
      {editing && (
        <WarehouseName
          warehouse={editing === "new" ? undefined : editing}
          onClose={() => setEditing(null)}
          onSaved={list => {
            warehouses.set(list);
            setEditing(null);
          }}
        />
      )}
    </>
  );
}

interface WarehouseRowProps {
  warehouse: WarehouseSummary;
  onChanged(list: WarehouseSummary[]): void;
  /** Left out for whoever may only look. */
  onRename?(): void;
  onPromote(): void;
}

function WarehouseRow({ warehouse, onChanged, onRename, onPromote }: WarehouseRowProps) {
  const { uid, code, name, is_default, archived, products_with_stock: products, stock_value_minor: value } = warehouse;
  const archive = useAction(async () => onChanged(await call("archive_warehouse", { uid })), {
    done: "Bodega archivada.",
    errorAsToast: true,
  });
  return (
    <Row>
      <TwoLines
        main={
          <span className="line">
            {name}
            {is_default && <Badge tone="accent">Principal</Badge>}
            {archived && <Badge>Archivada</Badge>}
          </span>
        }
        sub={joined(
          " · ",
          code,
          `${plural(products, "producto", "productos")} con stock`,
          value !== 0 && formatMoney(value),
        )}
      />
      {onRename && (
        <span className="line push">
          <Button size="sm" variant="ghost" onClick={onRename}>
            Renombrar
          </Button>
          {!is_default && (
            <Button size="sm" variant="ghost" onClick={onPromote}>
              Hacer principal
            </Button>
          )}
          {!is_default && !archived && (
            <Button size="sm" variant="ghost" disabled={archive.busy} onClick={archive.run}>
              Archivar
            </Button>
          )}
        </span>
      )}
    </Row>
  );
}

interface DialogProps {
  onSaved(list: WarehouseSummary[]): void;
  onClose(): void;
}

function MakeDefault({ warehouse: { uid, name }, onSaved, onClose }: DialogProps & { warehouse: WarehouseSummary }) {
  const toast = useToast();
  const save = async () => {
    onSaved(await call("set_default_warehouse", { uid }));
    toast("success", `${name} es ahora la bodega principal.`);
    onClose();
  };
  return (
    <FormDialog size="sm" title={`¿Hacer principal ${name}?`} action="Hacer principal" onSave={save} onClose={onClose}>
      Desde ahora las ventas de todos descuentan de ella y las compras ingresan en ella. El stock que ya tienes se queda
      en la bodega donde está.
    </FormDialog>
  );
}

function WarehouseName({ warehouse, onSaved, onClose }: DialogProps & { warehouse?: WarehouseSummary }) {
  const toast = useToast();
  const [name, setName] = useState(warehouse?.name ?? "");
  const save = async () => {
    onSaved(
      warehouse
        ? await call("rename_warehouse", { uid: warehouse.uid, name })
        : await call("create_warehouse", { name }),
    );
    toast("success", warehouse ? "Bodega renombrada." : "Bodega creada.");
  };
  return (
    <FormDialog
      size="sm"
      title={warehouse ? "Renombrar bodega" : "Nueva bodega"}
      action="Guardar"
      disabled={!name.trim()}
      onSave={save}
      onClose={onClose}
    >
      <TextField
        label="Nombre"
        placeholder="Ej. Sala de ventas, Sucursal centro"
        value={name}
        onChange={setName}
        maxLength={80}
        autoFocus
      />
    </FormDialog>
  );
}

function StockRules() {
  const mayEdit = useSession().can("config.editar");
  const settings = useLoad(() => call("inventory_settings"), []);
  const save = useAction(
    async (allow_negative: boolean) =>
      settings.set(await call("update_inventory_settings", { settings: { allow_negative } })),
    { done: "Regla de stock guardada.", errorAsToast: true },
  );
  if (!settings.data) return null;
  return (
    <Card title="Reglas de stock" subtitle={!mayEdit && "Solo el dueño o un administrador cambia esta regla."}>
      <Checkbox
        label="Permitir vender aunque no haya stock"
        value={settings.data.allow_negative}
        onChange={save.run}
        disabled={!mayEdit}
        hint="Si lo desactivas, ORVANE no deja efectuar una venta que deje la bodega principal con stock negativo."
      />
    </Card>
  );
}
