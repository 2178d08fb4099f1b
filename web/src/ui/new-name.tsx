import { type ComponentProps, type KeyboardEvent, useState } from "react";
import { Button } from "./controls";
import { TextField } from "./fields";
import { useAction } from "./hooks";

interface NewNameProps extends Omit<ComponentProps<typeof TextField>, "value" | "onChange"> {
  onCreate(name: string): Promise<unknown>;
  /** Gives up, and shows again what stood in its place. */
  onBack?(): void;
}

const undecided = (input: HTMLInputElement | null) => input?.setCustomValidity("Toca «Crear» o «Volver».");

/** Creates a record by its name in the middle of another form, which is not saved before that is done or given up. */
export function NewName({ onCreate, onBack, ...field }: NewNameProps) {
  const [name, setName] = useState("");
  const create = useAction(
    async () => {
      await onCreate(name.trim());
      setName("");
    },
    { errorAsToast: true },
  );
  const keys = (event: KeyboardEvent) => {
    if (event.key === "Escape" && onBack) onBack();
    else if (event.key !== "Enter") return;
    else if (name.trim()) create.run();
    event.preventDefault();
  };
  return (
    <div className="stack tight">
      <TextField ref={undecided} value={name} onChange={setName} autoFocus={!!onBack} onKeyDown={keys} {...field} />
      <div className="line">
        <Button size="sm" disabled={!name.trim() || create.busy} onClick={create.run}>
          Crear
        </Button>
        {onBack && (
          <Button size="sm" variant="ghost" onClick={onBack}>
            Volver
          </Button>
        )}
      </div>
    </div>
  );
}
