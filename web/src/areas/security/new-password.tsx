import { useState } from "react";
import { TextField } from "../../ui";

/** Tells the new password once it is long enough and repeated, and "" until then. */
export function NewPasswordFields({ autoFocus, onChange }: { autoFocus?: boolean; onChange(password: string): void }) {
  const [typed, setTyped] = useState({ password: "", again: "" });
  const differs = typed.again !== "" && typed.again !== typed.password;

  function change(part: Partial<typeof typed>) {
    const { password, again } = { ...typed, ...part };
    setTyped({ password, again });
    onChange([...password].length >= 8 && again === password ? password : "");
  }
  return (
    <>
      <TextField
        type="password"
        autoComplete="new-password"
        label="Nueva contraseña"
        hint="Mínimo 8 caracteres."
        value={typed.password}
        onChange={password => change({ password })}
        autoFocus={autoFocus}
      />
      <TextField
        type="password"
        autoComplete="new-password"
        label="Repetir contraseña"
        value={typed.again}
        onChange={again => change({ again })}
        error={differs && "Las contraseñas no coinciden."}
      />
    </>
  );
}
