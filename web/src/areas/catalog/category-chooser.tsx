import { Star, X } from "lucide-react";
import type { CategoryRow } from "../../base/api";
import { Button, classes, SelectField, writes } from "../../ui";

interface CategoryChooserProps {
  categories: CategoryRow[];
  /** The main one first. */
  chosen: string[];
  onChange(chosen: string[]): void;
  onManage?(): void;
}

export function CategoryChooser({ categories, chosen, onChange, onManage }: CategoryChooserProps) {
  const without = (uid: string) => chosen.filter(other => other !== uid);
  const free = categories.filter(category => !chosen.includes(category.uid));
  const present = chosen.flatMap(uid => categories.find(category => category.uid === uid) ?? []);
  return (
    <div className="field">
      <div className="line">
        <span className="field-label">
          Categorías <span className="faint">(opcional, puede tener varias)</span>
        </span>
        {onManage && (
          <Button variant="ghost" size="sm" className="push" onClick={onManage}>
            Administrar
          </Button>
        )}
      </div>
      <div className="line">
        {present.map(({ uid, name }, index) => (
          <span key={uid} className={classes("chip", index === 0 && "main")}>
            {index === 0 ? (
              <span>
                <Star size={13} aria-label="Principal:" />
                {name}
              </span>
            ) : (
              <button type="button" title="Hacerla principal" onClick={writes(() => onChange([uid, ...without(uid)]))}>
                {name}
              </button>
            )}
            <button type="button" aria-label={`Quitar ${name}`} onClick={writes(() => onChange(without(uid)))}>
              <X size={14} aria-hidden />
            </button>
          </span>
        ))}
        {free.length > 0 && (
          <SelectField
            aria-label="Agregar categoría"
            value=""
            onChange={uid => onChange([...chosen, uid])}
            options={[
              { value: "", label: "+ Agregar categoría" },
              ...free.map(({ uid, name }) => ({ value: uid, label: name })),
            ]}
          />
        )}
      </div>
      {categories.length === 0 && <small className="muted">Aún no tienes categorías.</small>}
      {present.length > 1 && (
        <small className="muted">
          ★ Principal: se usa en los reportes por categoría. Toca otra para hacerla principal.
        </small>
      )}
    </div>
  );
}
