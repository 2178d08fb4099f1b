import { LockKeyhole } from "lucide-react";
import { type ReactNode, useLayoutEffect, useRef, useState } from "react";
import type { CompanyRef, SessionInfo } from "../base/api";
import { call } from "../core/backend";
import { Button, Problem, SelectField, submits, TextField, useAction } from "../ui";
import { StartPage } from "./start-page";

interface SignInProps {
  session: SessionInfo;
  companies: CompanyRef[];
  /** The idle lock brought the user here. */
  locked: boolean;
  open(uid: string): void;
  onSignedIn(session: SessionInfo): void;
}

export function SignInPage({ session, companies, locked, open, onSignedIn }: SignInProps) {
  const users = session.login_users.map(([username = "", name = ""]) => ({ value: username, label: name }));
  const [username, setUsername] = useState(
    (users.find(({ value }) => value === session.user?.username) ?? users[0])?.value ?? "",
  );
  const [password, setPassword] = useState("");
  const field = useRef<HTMLInputElement>(null);
  const enter = useAction(async () => {
    try {
      onSignedIn(await call("login", { username, password }));
    } catch (error) {
      setPassword("");
      field.current?.focus();
      throw error;
    }
  });

  return (
    <StartPage title={session.company.name}>
      <p className="muted">{locked ? "La pantalla se bloqueó por inactividad." : "Inicia sesión para continuar."}</p>
      <form onSubmit={submits(enter.run)}>
        {companies.length > 1 && (
          <SelectField
            label="Negocio"
            value={session.company.uid}
            onChange={open}
            options={companies.map(({ uid, name }) => ({ value: uid, label: name }))}
          />
        )}
        <SelectField label="Usuario" value={username} onChange={setUsername} options={users} />
        <TextField
          label="Contraseña"
          type="password"
          leading={<LockKeyhole size={16} />}
          value={password}
          onChange={setPassword}
          ref={field}
          autoFocus
        />
        <Problem text={enter.error} />
        <Button type="submit" size="lg" disabled={enter.busy || !password}>
          {enter.busy ? "Verificando…" : "Entrar"}
        </Button>
      </form>
      <small className="muted">
        ¿Olvidaste tu contraseña? Pide al dueño o administrador que te asigne una nueva desde Configuración → Usuarios.
      </small>
    </StartPage>
  );
}

/** Lies above every dialog that was open when the screen was locked; nothing but signing in takes it away. */
export function LockScreen({ children }: { children: ReactNode }) {
  const dialog = useRef<HTMLDialogElement>(null);
  const cover = () => {
    dialog.current?.showModal();
    dialog.current?.querySelector("input")?.focus();
  };
  useLayoutEffect(cover, []);
  return (
    <dialog ref={dialog} className="lock-screen" onCancel={event => event.preventDefault()} onClose={cover}>
      {children}
    </dialog>
  );
}
