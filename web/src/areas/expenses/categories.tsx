import { Pencil, Plus } from "lucide-react";
import { useState } from "react";
import { choices, formatMoney, sumOf } from "../../base";
import type { CategorySpend, ExpenseCategory } from "../../base/api";
import { call } from "../../core/backend";
import { useSession } from "../../core/session";
import {
  Badge,
  Card,
  Checkbox,
  type Columns,
  FormDialog,
  IconButton,
  Loaded,
  MoneyField,
  Notice,
  Segmented,
  SelectField,
  Table,
  TextField,
  useLoad,
  useToast,
} from "../../ui";
import { WriteButton } from "../money/write-button";
import { SpendingMeter } from "./parts";

const GROUPS = [
  "Vehículo y transporte",
  "Viajes y comidas",
  "Local y oficina",
  "Personas y estudios",
  "Ventas y publicidad",
  "Operación",
  "Servicios",
  "Impuestos y finanzas",
  "Otros",
];

export function Categories({ spending, changed }: { spending: CategorySpend[]; changed(): void }) {
  const { can } = useSession();
  const categories = useLoad(() => call("expense_categories_all"), []);
  const [withArchived, setWithArchived] = useState(false);
  const [editing, setEditing] = useState<ExpenseCategory | "new" | null>(null);
  const all = categories.data ?? [];
  const groups = [...new Set([...GROUPS, ...all.map(category => category.group_name)])];
  const budget = sumOf(all, category => (category.archived ? 0 : (category.monthly_budget_minor ?? 0)));
  const columns = categoryColumns(spending, can("dinero.registrar") ? setEditing : undefined);
  const saved = (list: ExpenseCategory[]) => {
    categories.set(list);
    changed();
  };
  return (
    <>
      <div className="figures">
        <p className="muted grow">
          Ordena tus gastos como te acomode: crea categorías, júntalas en grupos y ponles un presupuesto mensual para
          saber cuándo te estás pasando.{budget > 0 && ` Presupuesto total: ${formatMoney(budget)} al mes.`}
        </p>
        <Checkbox label="Ver archivadas" value={withArchived} onChange={setWithArchived} />
        <WriteButton variant="secondary" icon={Plus} onClick={() => setEditing("new")}>
          Nueva categoría
        </WriteButton>
      </div>
      <Loaded from={categories}>
        {() =>
          groups.map(group => {
            const rows = all.filter(category => category.group_name === group && (withArchived || !category.archived));
            return (
              rows.length > 0 && (
                <Card key={group} flush title={group}>
                  <Table columns={columns} rows={rows} rowKey={row => row.id} />
                </Card>
              )
            );
          })
        }
      </Loaded>
      {editing && (
        <CategoryForm
          category={editing === "new" ? undefined : editing}
          groups={groups}
          onSaved={saved}
          onClose={() => setEditing(null)}
        />
      )}
    </>
  );
}

function categoryColumns(
  spending: CategorySpend[],
  edit?: (category: ExpenseCategory) => void,
): Columns<ExpenseCategory> {
  const spent = (id: number) => spending.find(each => each.id === id);
  const amount = (pesos?: number) => (pesos ? formatMoney(pesos) : "—");
  const budget = ({ id, name, monthly_budget_minor: most }: ExpenseCategory) =>
    most ? (
      <div className="metered">
        {formatMoney(most)}
        <SpendingMeter label={name} value={spent(id)?.this_month_minor ?? 0} max={most} />
      </div>
    ) : (
      <span className="muted">Sin presupuesto</span>
    );
  return [
    {
      key: "name",
      header: "Categoría",
      render: row => (
        <span className="line">
          {row.name}
          {row.archived && <Badge>Archivada</Badge>}
        </span>
      ),
    },
    {
      key: "kind",
      header: "Tipo",
      width: "6rem",
      render: row => (row.behavior === "fijo" ? <Badge tone="info">Fijo</Badge> : <Badge>Variable</Badge>),
    },
    {
      key: "average",
      header: "Promedio sin IVA",
      width: "8.5rem",
      align: "right",
      render: row => amount(spent(row.id)?.avg_month_minor),
    },
    {
      key: "month",
      header: "Este mes con IVA",
      width: "7rem",
      align: "right",
      render: row => amount(spent(row.id)?.this_month_minor),
    },
    { key: "budget", header: "Presupuesto", width: "9rem", render: budget },
    edit && {
      key: "edit",
      header: <span className="sr-only">Editar</span>,
      width: "3.5rem",
      render: row => <IconButton icon={Pencil} iconSize={16} label={`Editar ${row.name}`} onClick={() => edit(row)} />,
    },
  ];
}

interface CategoryFormProps {
  /** Left out for a new one. */
  category?: ExpenseCategory;
  groups: string[];
  onSaved(categories: ExpenseCategory[]): void;
  onClose(): void;
}

const BEHAVIORS = choices({ fijo: "Fijo (se repite cada mes)", variable: "Variable" });

function CategoryForm({ category, groups, onSaved, onClose }: CategoryFormProps) {
  const toast = useToast();
  const [name, setName] = useState(category?.name ?? "");
  const [group, setGroup] = useState(category?.group_name ?? "Otros");
  const [newGroup, setNewGroup] = useState(false);
  const [behavior, setBehavior] = useState(category?.behavior ?? "variable");
  const [budget, setBudget] = useState(category?.monthly_budget_minor ?? null);
  const [archived, setArchived] = useState(category?.archived ?? false);

  async function save() {
    const input = {
      id: category?.id,
      name,
      fixed: behavior === "fijo",
      group_name: group,
      monthly_budget_minor: budget,
      archived,
    };
    onSaved(await call("save_expense_category", { input }));
    toast("success", category ? "Categoría guardada." : `Categoría ${name.trim()} creada.`);
    onClose();
  }
  function chooseGroup(chosen: string) {
    setGroup(chosen);
    setNewGroup(!chosen);
  }
  return (
    <FormDialog
      title={category ? `Editar ${category.name}` : "Nueva categoría de gasto"}
      action="Guardar"
      disabled={!name.trim()}
      onSave={save}
      onClose={onClose}
    >
      <TextField
        label="Nombre"
        placeholder="Ej. Bencina camioneta, Ferias, Cursos"
        maxLength={60}
        value={name}
        onChange={setName}
        autoFocus
      />
      {newGroup ? (
        <TextField
          label="Nuevo grupo"
          hint="Ej. Viajes a ferias, Taller"
          maxLength={60}
          value={group}
          onChange={setGroup}
          autoFocus
        />
      ) : (
        <SelectField
          label="Grupo"
          options={[...groups, { value: "", label: "+ Nuevo grupo…" }]}
          value={group}
          onChange={chooseGroup}
        />
      )}
      <Segmented label="Tipo de gasto" options={BEHAVIORS} value={behavior} onChange={setBehavior} />
      <MoneyField
        label="Presupuesto mensual"
        hint="Opcional. Te avisamos cuando lo gastado en el mes lo supere."
        value={budget}
        onChange={setBudget}
      />
      {category && (
        <Checkbox
          label="Archivar (ya no la uso)"
          hint="Sus gastos siguen en los reportes; solo deja de aparecer al registrar."
          value={archived}
          onChange={setArchived}
        />
      )}
      {archived && !category?.archived && <Notice>Al archivarla no se borra nada.</Notice>}
    </FormDialog>
  );
}
