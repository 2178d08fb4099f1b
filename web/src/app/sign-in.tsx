import { LockKeyhole } from "lucide-react";
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from "react";
import { NewPasswordFields } from "../areas/security/new-password";
import type { CompanyRef, SessionInfo } from "../base/api";
import { call } from "../core/backend";
import { anyUnsaved, useUnsaved, whenLeaving, withdrawQuestion } from "../core/unsaved";
import { Button, Problem, SelectField, submits, TextField, useAction } from "../ui";
import { RecoveryKeyField } from "./recovery-key-field";
import { StartPage } from "./start-page";

interface SignInProps {
  session: SessionInfo;
  companies: CompanyRef[];
  /** The idle lock brought the user here. */
  idle: boolean;
  open(uid: string): void;
  onSignedIn(session: SessionInfo): void;
}

export function SignInPage({ session, companies, idle, open, onSignedIn }: SignInProps) {
  const users = session.login_users.map(([username = "", name = ""]) => ({ value: username, label: name }));
  const [username, setUsername] = useState(
    (users.find(({ value }) => value === session.user?.username) ?? users[0])?.value ?? "",
  );
  const [forgotten, setForgotten] = useState(false);
  // On a locked screen only its own user finds his work again.
  const form = {
    username,
    onSignedIn,
    enter: (signIn: () => void) => whenLeaving(signIn, username !== session.user?.username && anyUnsaved()),
  };
  const user = <SelectField label="Usuario" value={username} onChange={setUsername} options={users} />;

  if (forgotten)
    return (
      <StartPage title={session.company.name} wide>
        <NewPasswordForm {...form} user={user} onCancel={() => setForgotten(false)} />
      </StartPage>
    );
  return (
    <StartPage title={session.company.name}>
      <p className="muted">{idle ? "La pantalla se bloqueó por inactividad." : "Inicia sesión para continuar."}</p>
      <PasswordForm {...form}>
        {companies.length > 1 && (
          <SelectField
            label="Negocio"
            value={session.company.uid}
            onChange={open}
            options={companies.map(({ uid, name }) => ({ value: uid, label: name }))}
          />
        )}
        {user}
      </PasswordForm>
      <small className="muted">
        ¿Olvidaste tu contraseña? Pide al dueño o administrador que te asigne una nueva desde Configuración → Usuarios.
      </small>
      <Button variant="ghost" size="sm" onClick={() => setForgotten(true)}>
        Soy el dueño o administrador
      </Button>
    </StartPage>
  );
}

interface FormProps {
  username: string;
  /** Signs in, once the user agrees to what is lost by that. */
  enter(signIn: () => void): void;
  onSignedIn(session: SessionInfo): void;
}

function PasswordForm({ username, enter, onSignedIn, children }: FormProps & { children: ReactNode }) {
  const [password, setPassword] = useState("");
  const field = useRef<HTMLInputElement>(null);
  const signIn = useAction(async () => {
    try {
      onSignedIn(await call("login", { username, password }));
    } catch (error) {
      setPassword("");
      field.current?.focus();
      throw error;
    }
  });
  return (
    <form onSubmit={submits(() => enter(signIn.run))}>
      {children}
      <TextField
        label="Contraseña"
        type="password"
        leading={<LockKeyhole size={16} />}
        value={password}
        onChange={setPassword}
        ref={field}
        autoFocus
      />
      <Problem text={signIn.error} />
      <Button type="submit" size="lg" disabled={signIn.busy || !password}>
        {signIn.busy ? "Verificando…" : "Entrar"}
      </Button>
    </form>
  );
}

/** The recovery key opens everything, so it also lets in an owner who forgot his password. */
function NewPasswordForm({
  username,
  user,
  enter,
  onSignedIn,
  onCancel,
}: FormProps & { user: ReactNode; onCancel(): void }) {
  const [recovery, setRecovery] = useState("");
  const [password, setPassword] = useState("");
  const save = useAction(async () => onSignedIn(await call("recover_password", { username, recovery, password })));
  return (
    <form onSubmit={submits(() => enter(save.run))}>
      <p className="muted">
        Con la clave de recuperación del negocio, un dueño o administrador puede elegir una contraseña nueva.
      </p>
      {user}
      <RecoveryKeyField label="Clave de recuperación" value={recovery} onChange={setRecovery} autoFocus />
      <NewPasswordFields onChange={setPassword} />
      <Problem text={save.error} />
      <div className="line">
        <Button type="submit" size="lg" disabled={save.busy || !recovery.trim() || !password}>
          {save.busy ? "Verificando…" : "Guardar y entrar"}
        </Button>
        <Button variant="ghost" size="lg" onClick={onCancel}>
          Volver
        </Button>
      </div>
    </form>
  );
}

/**
 * Lies above every dialog that was open when the screen was locked; nothing but signing in takes it away.
 * The page below is at rest, so what is unsaved there is held here.
 */
export function LockScreen({ children }: { children: ReactNode }) {
  const [unsaved] = useState(anyUnsaved);
  useUnsaved(unsaved);
  // Who comes back types on where he was. What begins anew below takes the focus first.
  const [before] = useState(() => document.activeElement as HTMLElement | null);
  useEffect(() => () => void setTimeout(() => before?.focus()), [before]);
  const dialog = useRef<HTMLDialogElement>(null);
  const cover = () => {
    dialog.current?.showModal();
    dialog.current?.querySelector("input")?.focus();
  };
  useLayoutEffect(withdrawQuestion, []);
  useLayoutEffect(cover, []);
  return (
    <dialog ref={dialog} className="lock-screen" onCancel={event => event.preventDefault()} onClose={cover}>
      {children}
    </dialog>
  );
}
