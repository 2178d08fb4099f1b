import { useState } from "react";
import { call } from "../../core/backend";
import { useSession } from "../../core/session";
import { Button, FormDialog, Problem, useAction, useToast } from "../../ui";
import { NewPasswordFields } from "./new-password";

interface PasswordDialogProps {
  user: { uid: string; display_name: string; has_password: boolean };
  onSaved?(): void;
  onClose(): void;
}

export function PasswordDialog({ user, onSaved, onClose }: PasswordDialogProps) {
  const { session, refresh } = useSession();
  const [password, setPassword] = useState("");
  const toast = useToast();
  const own = user.uid === session.user?.uid;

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
      disabled={!password || remove.busy}
      onSave={() => save(password)}
      onClose={onClose}
    >
      <NewPasswordFields onChange={setPassword} autoFocus />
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
