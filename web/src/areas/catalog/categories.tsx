import { Pencil, Plus, Tags, Trash2 } from "lucide-react";
import { useState } from "react";
import { plural } from "../../base";
import type { CategoryRow } from "../../base/api";
import { call } from "../../core/backend";
import {
  Button,
  Drawer,
  EmptyState,
  FormDialog,
  IconButton,
  Problem,
  Row,
  submits,
  TextField,
  useAction,
  useToast,
} from "../../ui";
import { AddProductsToCategory } from "./category-products";

interface CategoryManagerProps {
  categories: CategoryRow[];
  /** Every change answers the new list. */
  onChanged(categories: CategoryRow[]): void;
  onClose(): void;
}

const productCount = (count: number) => plural(count, "producto", "productos");

export function CategoryManager({ categories, onChanged, onClose }: CategoryManagerProps) {
  const toast = useToast();
  const [name, setName] = useState("");
  const [renaming, setRenaming] = useState<string | null>(null);
  const [filling, setFilling] = useState<CategoryRow | null>(null);
  const [deleting, setDeleting] = useState<CategoryRow | null>(null);

  const create = useAction(async () => {
    onChanged(await call("save_category", { uid: null, name }));
    toast("success", `Categoría «${name.trim()}» creada.`);
    setName("");
  });
  const rename = useAction(async (uid: string, name: string) => {
    onChanged(await call("save_category", { uid, name }));
    toast("success", "Categoría renombrada.");
    setRenaming(null);
  });

  return (
    <Drawer
      title="Categorías de productos"
      subtitle="Agrupa tus productos para buscarlos, filtrarlos y ver reportes por categoría."
      onClose={onClose}
    >
      <div className="stack">
        <Problem text={create.error ?? rename.error} />
        <form className="toolbar" onSubmit={submits(create.run)}>
          <TextField
            className="grow"
            label="Nueva categoría"
            placeholder="Ej. Sensores de temperatura"
            maxLength={80}
            value={name}
            onChange={setName}
            autoFocus
          />
          <Button type="submit" icon={Plus} disabled={!name.trim() || create.busy}>
            Crear
          </Button>
        </form>
        {categories.length === 0 && <EmptyState icon={Tags} title="Aún no tienes categorías" />}
        <div>
          {categories.map(category =>
            category.uid === renaming ? (
              <Renaming
                key={category.uid}
                category={category}
                busy={rename.busy}
                onSave={name => rename.run(category.uid, name)}
                onCancel={() => setRenaming(null)}
              />
            ) : (
              <Category
                key={category.uid}
                category={category}
                onFill={() => setFilling(category)}
                onRename={() => setRenaming(category.uid)}
                onDelete={() => setDeleting(category)}
              />
            ),
          )}
        </div>
      </div>
      {filling && <AddProductsToCategory category={filling} onChanged={onChanged} onClose={() => setFilling(null)} />}
      {deleting && <DeleteDialog category={deleting} onChanged={onChanged} onClose={() => setDeleting(null)} />}
    </Drawer>
  );
}

interface CategoryProps {
  category: CategoryRow;
  onFill(): void;
  onRename(): void;
  onDelete(): void;
}

const Category = ({ category, onFill, onRename, onDelete }: CategoryProps) => (
  <Row>
    <span className="grow breaks">{category.name}</span>
    <span className="muted small nowrap">{productCount(category.product_count)}</span>
    <Button variant="ghost" size="sm" icon={Plus} onClick={onFill}>
      Agregar
    </Button>
    <IconButton icon={Pencil} iconSize={16} label={`Renombrar ${category.name}`} onClick={onRename} />
    <IconButton icon={Trash2} iconSize={16} label={`Eliminar ${category.name}`} onClick={onDelete} />
  </Row>
);

interface RenamingProps {
  category: CategoryRow;
  busy: boolean;
  onSave(name: string): void;
  onCancel(): void;
}

function Renaming({ category, busy, onSave, onCancel }: RenamingProps) {
  const [name, setName] = useState(category.name);
  return (
    <Row>
      <form className="line grow" onSubmit={submits(() => onSave(name))}>
        <TextField
          className="grow"
          aria-label={`Nombre de ${category.name}`}
          maxLength={80}
          value={name}
          onChange={setName}
          autoFocus
        />
        <Button type="submit" size="sm" disabled={!name.trim() || busy}>
          Guardar
        </Button>
        <Button variant="ghost" size="sm" onClick={onCancel}>
          Cancelar
        </Button>
      </form>
    </Row>
  );
}

function DeleteDialog({
  category,
  onChanged,
  onClose,
}: Pick<CategoryManagerProps, "onChanged" | "onClose"> & { category: CategoryRow }) {
  const toast = useToast();
  async function remove() {
    onChanged(await call("delete_category", { uid: category.uid }));
    toast("success", "Categoría eliminada.");
    onClose();
  }
  return (
    <FormDialog size="sm" danger title="Eliminar categoría" action="Eliminar" onSave={remove} onClose={onClose}>
      <p>
        ¿Eliminar «{category.name}»?
        {category.product_count > 0 &&
          ` Sus ${productCount(category.product_count)} dejan de estar en ella ` +
            "(si tienen otra categoría, esa pasa a ser la principal); no se borra ningún producto."}
      </p>
    </FormDialog>
  );
}
