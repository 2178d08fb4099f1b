import { useState } from "react";
import type { RoleRow, UserRow } from "../../base/api";
import { call } from "../../core/backend";
import { useSession } from "../../core/session";
import { Checkbox, FormPanel, TextField, useToast } from "../../ui";

const ROLE_TEXTS: Record<string, string> = {
  dueno: "Todo el negocio",
  admin: "Todo, incluida la configuración",
  contador: "Contabilidad, dinero, reportes y auditoría",
  ventas: "Clientes, cotizaciones, ventas y cobros",
  bodega: "Stock, recepciones y ajustes",
  caja: "Ventas en borrador y cobros",
  compras: "Proveedores, órdenes de compra y recepciones",
  rrhh: "Trabajadores, liquidaciones de sueldo y finiquitos",
};

interface UserEditorProps {
  /** Left out for a new one. */
  user?: UserRow;
  roles: RoleRow[];
  onSaved(): void;
  onClose(): void;
}

export function UserEditor({ user, roles: all, onSaved, onClose }: UserEditorProps) {
  const { refresh } = useSession();
  const [display_name, setName] = useState(user?.display_name ?? "");
  const [username, setUsername] = useState(user?.username ?? "");
  const [password, setPassword] = useState("");
  const [roles, setRoles] = useState(user?.roles ?? ["ventas"]);
  const [is_active, setActive] = useState(user?.is_active ?? true);
  const toast = useToast();

  async function save() {
    if (user) await call("update_user", { uid: user.uid, patch: { display_name, is_active, roles } });
    else await call("create_user", { input: { username, display_name, roles, password: password || null } });
    toast("success", user ? "Cambios guardados." : "Usuario creado.");
    await refresh();
    onSaved();
    onClose();
  }

  return (
    <FormPanel
      title={user ? `Editar ${user.display_name}` : "Nuevo usuario"}
      action="Guardar"
      onSave={save}
      onClose={onClose}
    >
      <TextField label="Nombre" placeholder="Ej. Camila Rojas" value={display_name} onChange={setName} autoFocus />
      <TextField
        label="Usuario para iniciar sesión"
        placeholder="ej. camila.rojas"
        hint="Sin tildes ni espacios. No se puede cambiar después."
        value={username}
        onChange={setUsername}
        disabled={!!user}
        autoCapitalize="none"
        spellCheck={false}
      />
      {!user && (
        <TextField
          type="password"
          autoComplete="new-password"
          label="Contraseña"
          optional
          hint="Mínimo 8 caracteres. Puedes asignarla después."
          value={password}
          onChange={setPassword}
        />
      )}
      <fieldset className="role-choices">
        <legend className="field-label">Roles</legend>
        {all.map(({ code, name, permissions }) => (
          <Checkbox
            key={code}
            className="choice"
            label={<strong>{name}</strong>}
            hint={ROLE_TEXTS[code] ?? `${permissions.length} permisos`}
            value={roles.includes(code)}
            onChange={on => setRoles(on ? [...roles, code] : roles.filter(role => role !== code))}
          />
        ))}
      </fieldset>
      {user && (
        <Checkbox
          label="Usuario activo"
          hint="Un usuario inactivo no puede iniciar sesión. Su historial se conserva."
          value={is_active}
          onChange={setActive}
        />
      )}
    </FormPanel>
  );
}
