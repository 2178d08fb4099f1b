import { KeyRound, LogOut, Monitor, Moon, Plus, Search, Sun } from "lucide-react";
import { choices } from "../base";
import { useAreas } from "../core/area";
import { call } from "../core/backend";
import { usePrefs } from "../core/prefs";
import { Link, navigate } from "../core/router";
import { useSession } from "../core/session";
import { Button, DropMenu, field, IconButton, Kbd, Segmented, useAction, whenLeaving } from "../ui";

export const VIEWS = choices({ simple: "Simple", contador: "Contador" });

export function TopBar({ onSearch }: { onSearch(): void }) {
  const { prefs, setPrefs } = usePrefs();
  const { can } = useSession();
  return (
    <header className="top-bar no-print">
      <button type="button" className="top-search" onClick={onSearch}>
        <Search size={16} aria-hidden />
        <span>Buscar o hacer cualquier cosa…</span>
        <Kbd>Ctrl K</Kbd>
      </button>
      {can("ventas.crear") && (
        <Button size="sm" icon={Plus} title="Nueva venta (Alt+N)" onClick={() => navigate("/ventas/nueva")}>
          Nueva venta
        </Button>
      )}
      <Segmented bare label="Vista" options={VIEWS} {...field(prefs, setPrefs, "view")} />
      <ThemeToggle />
      {useAreas().map(({ TopBarItem }, place) => TopBarItem && <TopBarItem key={place} />)}
      <UserMenu />
    </header>
  );
}

const THEMES = {
  sistema: { icon: Monitor, label: "igual que el sistema", next: "claro" },
  claro: { icon: Sun, label: "claro", next: "oscuro" },
  oscuro: { icon: Moon, label: "oscuro", next: "sistema" },
} as const;

function ThemeToggle() {
  const { prefs, setPrefs } = usePrefs();
  const { icon, label, next } = THEMES[prefs.theme];
  return (
    <IconButton icon={icon} label={`Tema: ${label} (clic para cambiar)`} onClick={() => setPrefs({ theme: next })} />
  );
}

// The catalogue of roles is too heavy for the start, and the other roles are called by their codes.
const ROLE_NAMES: Record<string, string> = { admin: "Administrador", dueno: "Dueño", rrhh: "Recursos humanos" };
const roleName = (code: string) => ROLE_NAMES[code] ?? code[0]!.toUpperCase() + code.slice(1);

function UserMenu() {
  const { session, setSession } = useSession();
  const signOut = useAction(async () => setSession(await call("logout")), { errorAsToast: true });
  const { user } = session;
  if (!user) return null;

  const protectedByPasswords = session.login_users.length > 0;
  const initials =
    user.display_name
      .split(/\s+/, 2)
      .map(word => [...word][0])
      .join("")
      .toUpperCase() || "?";
  return (
    <DropMenu
      className="user-button"
      aria-label={`Usuario: ${user.display_name}`}
      title={user.display_name}
      face={initials}
    >
      <div className="user-name">
        <strong>{user.display_name}</strong>
        <small>
          {user.username} · {user.roles.map(roleName).join(", ")}
        </small>
      </div>
      <Link to="/config/usuarios" className="menu-row">
        <KeyRound size={16} aria-hidden />
        {protectedByPasswords ? "Cambiar mi contraseña" : "Usuarios y contraseñas"}
      </Link>
      {protectedByPasswords && (
        <button type="button" className="menu-row" onClick={() => whenLeaving(signOut.run)}>
          <LogOut size={16} aria-hidden />
          Cerrar sesión
        </button>
      )}
    </DropMenu>
  );
}
