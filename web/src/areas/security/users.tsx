import { UserPlus } from "lucide-react";
import { useState } from "react";
import { choices } from "../../base";
import type { UserRow } from "../../base/api";
import { call } from "../../core/backend";
import { useQuery } from "../../core/router";
import { useSession } from "../../core/session";
import { Badge, Button, Card, Loaded, Notice, Row, Tabs, useLoad, whenLeaving } from "../../ui";
import { PasswordDialog } from "./password-dialog";
import { Roles } from "./roles";
import { UserEditor } from "./user-editor";
import "./security.css";

const TABS = choices({ usuarios: "Usuarios", roles: "Roles y permisos" });

export default function UsersSection() {
  const { can } = useSession();
  const [query, setQuery] = useQuery();
  const tab = query.tab === "roles" ? "roles" : "usuarios";
  if (!can("usuarios.gestionar")) return <OwnUser />;
  return (
    <div className="stack">
      <Tabs
        tabs={TABS}
        value={tab}
        onChange={next => next !== tab && whenLeaving(() => setQuery({ tab: next === "roles" ? next : null }))}
      />
      {tab === "roles" ? <Roles /> : <Users />}
    </div>
  );
}

function OwnUser() {
  const { session } = useSession();
  const [changing, setChanging] = useState(false);
  const user = session.user!;
  return (
    <Card title="Mi usuario" subtitle={`${user.display_name} · ${user.username}`}>
      <Button variant="secondary" onClick={() => setChanging(true)}>
        Cambiar mi contraseña
      </Button>
      {changing && <PasswordDialog user={{ ...user, has_password: true }} onClose={() => setChanging(false)} />}
    </Card>
  );
}

function Users() {
  const loaded = useLoad(() => Promise.all([call("list_users"), call("roles")]), []);
  const [editing, setEditing] = useState<UserRow | "new">();
  const [changingPassword, setChangingPassword] = useState<UserRow>();
  return (
    <Loaded from={loaded}>
      {([users, { roles }]) => (
        <>
          {users.some(user => user.is_active && user.has_password) ? (
            <Notice tone="success" title="Inicio de sesión activado">
              Al abrir ORVANE se pide usuario y contraseña. Cada acción queda en la auditoría con el nombre de quien la
              hizo.
            </Notice>
          ) : (
            <Notice title="Modo de un solo usuario">
              ORVANE abre directo con el dueño. Si otras personas usarán este computador, crea sus usuarios y asigna
              contraseñas: el dueño debe tener una primero.
            </Notice>
          )}
          <Card
            flush
            title="Usuarios"
            subtitle={
              "Las contraseñas separan a quienes trabajan en ORVANE, " +
              "pero no protegen tus datos de quien entra al computador con tu misma cuenta."
            }
            actions={
              <Button size="sm" icon={UserPlus} onClick={() => setEditing("new")}>
                Nuevo usuario
              </Button>
            }
          >
            {users.map(user => (
              <UserLine
                key={user.uid}
                user={user}
                roleNames={user.roles.map(code => roles.find(role => role.code === code)?.name ?? code)}
                onPassword={() => setChangingPassword(user)}
                onEdit={() => setEditing(user)}
              />
            ))}
          </Card>
          {editing && (
            <UserEditor
              user={editing === "new" ? undefined : editing}
              roles={roles}
              onSaved={loaded.reload}
              onClose={() => setEditing(undefined)}
            />
          )}
          {changingPassword && (
            <PasswordDialog
              user={changingPassword}
              onSaved={loaded.reload}
              onClose={() => setChangingPassword(undefined)}
            />
          )}
        </>
      )}
    </Loaded>
  );
}

function UserLine({
  user,
  roleNames,
  onPassword,
  onEdit,
}: {
  user: UserRow;
  roleNames: string[];
  onPassword(): void;
  onEdit(): void;
}) {
  const { session } = useSession();
  return (
    <Row>
      <div className="grow">
        <div className="line">
          <strong>{user.display_name}</strong>
          {user.uid === session.user?.uid && <Badge tone="accent">Tú</Badge>}
          {!user.is_active && <Badge>Inactivo</Badge>}
        </div>
        <small className="muted">
          {user.username} · {roleNames.join(", ")}
        </small>
      </div>
      <Badge tone={user.has_password ? "success" : "neutral"}>
        {user.has_password ? "Con contraseña" : "Sin contraseña"}
      </Badge>
      <Button variant="ghost" size="sm" aria-label={`Contraseña de ${user.display_name}`} onClick={onPassword}>
        Contraseña
      </Button>
      <Button variant="ghost" size="sm" aria-label={`Editar ${user.display_name}`} onClick={onEdit}>
        Editar
      </Button>
    </Row>
  );
}
