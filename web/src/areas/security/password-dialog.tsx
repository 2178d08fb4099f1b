import { useState } from "react";
import { call } from "../../core/backend";
import { useSession } from "../../core/session";
import { Button, FormDialog, Problem, TextField, useAction, useToast } from "../../ui";

interface PasswordDialogProps {
  user: { uid: string; display_name: string; has_password: boolean };
  onSaved?(): void;
  onClose(): void;
}

export function PasswordDialog({ user, onSaved, onClose }: PasswordDialogProps) {
  const { session, refresh } = useSession();
  const [password, setPassword] = useState("");
  const [again, setAgain] = useState("");
  const toast = useToast();
  const own = user.uid === session.user?.uid;
  const differs = again !== "" && again !== password;

  async function save(password: string | null) {
    await call("set_password", { uid: user.uid, password });
    toast("success", password ? "Contraseña guardada." : "Contraseña quitada.");
    await refresh();
    onSaved?.();
    onClose();
  }
  const remove = useAction(() => save(null));

  return (
    <FormDialog
      size="sm"
      title={own ? "Cambiar mi contraseña" : `Contraseña de ${user.display_name}`}
      action="Guardar"
      disabled={[...password].length < 8 || again !== password || remove.busy}
      onSave={() => save(password)}
      onClose={onClose}
    >
      <TextField
        type="password"
        autoComplete="new-password"
        label="Nueva contraseña"
        hint="Mínimo 8 caracteres."
        value={password}
        onChange={setPassword}
        autoFocus
      />
      <TextField
        type="password"
        autoComplete="new-password"
        label="Repetir contraseña"
        value={again}
        onChange={setAgain}
        error={differs && "Las contraseñas no coinciden."}
      />
      <small className="muted">
        Se guarda protegida con Argon2id: ni ORVANE puede leerla. Tras 5 intentos fallidos, el usuario queda bloqueado 5
        minutos.
      </small>
      {!own && user.has_password && (
        <div>
          <Button variant="ghost" size="sm" disabled={remove.busy} onClick={remove.run}>
            Quitar contraseña
          </Button>
        </div>
      )}
      <Problem text={remove.error} />
    </FormDialog>
  );
}
