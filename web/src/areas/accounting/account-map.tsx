import { useState } from "react";
import type { AccountingMap, LedgerAccount } from "../../base/api";
import { ACCOUNTING_CONCEPTS } from "../../base/tables";
import { call } from "../../core/backend";
import { useUnsaved } from "../../core/unsaved";
import { Button, Card, SelectField, useAction } from "../../ui";
import { accountChoices } from "./entries";

interface AccountMapProps {
  accounts: LedgerAccount[];
  saved: AccountingMap;
  onSaved(map: AccountingMap): void;
  editable: boolean;
}

const UNCHANGED: AccountingMap = { concepts: {}, groups: {} };

/** Which account receives each concept and each group of expenses. */
export function AccountMap({ accounts, saved, onSaved, editable }: AccountMapProps) {
  // Only what the user chose is kept here, so the rest follows the saved map when a new sub-account moves it.
  const [chosen, setChosen] = useState(UNCHANGED);
  const map = { concepts: { ...saved.concepts, ...chosen.concepts }, groups: { ...saved.groups, ...chosen.groups } };
  const changed = JSON.stringify(map) !== JSON.stringify({ concepts: saved.concepts, groups: saved.groups });
  const options = accountChoices(accounts);
  const save = useAction(
    async () => {
      onSaved(await call("update_accounting_map", { map }));
      setChosen(UNCHANGED);
    },
    { done: "Asignación de cuentas guardada.", errorAsToast: true },
  );
  useUnsaved(changed);

  const choice = (table: keyof AccountingMap, key: string, label: string) => {
    const code = map[table][key] ?? "";
    return (
      <SelectField
        key={key}
        label={label}
        value={code}
        // An account that has come to group others is shown until another one is chosen.
        options={options.some(option => option.value === code) ? options : [code, ...options]}
        disabled={!editable || save.busy}
        onChange={code => setChosen({ ...chosen, [table]: { ...chosen[table], [key]: code } })}
      />
    );
  };
  return (
    <div className="stack">
      <Card
        title="Qué cuenta recibe cada movimiento"
        subtitle="Cambia la cuenta si tu contador usa otra. Aplica a los meses abiertos."
      >
        <div className="account-map">{ACCOUNTING_CONCEPTS.map(({ key, label }) => choice("concepts", key, label))}</div>
      </Card>
      <Card
        title="Gastos por grupo de categoría"
        subtitle="Cada gasto va a la cuenta de su grupo (Gastos → Categorías)."
      >
        <div className="account-map">{Object.keys(map.groups).map(group => choice("groups", group, group))}</div>
      </Card>
      {editable && (
        <Button
          className={changed ? "map-save pending" : "map-save"}
          disabled={!changed || save.busy}
          onClick={save.run}
        >
          {save.busy ? "Guardando…" : "Guardar asignación"}
        </Button>
      )}
    </div>
  );
}
