import { useState } from "react";
import type { PermissionRow, RoleRow } from "../../base/api";
import { call } from "../../core/backend";
import { Button, Card, Checkbox, Loaded, useAction, useLoad, useUnsaved, whenLeaving } from "../../ui";

/** By what stands before the point of a right. */
const GROUPS = {
  config: "Configuración",
  usuarios: "Usuarios",
  auditoria: "Auditoría",
  respaldos: "Respaldos",
  clientes: "Clientes",
  proveedores: "Proveedores",
  productos: "Productos",
  costos: "Costos",
  ventas: "Ventas",
  cobros: "Cobros",
  compras: "Compras",
  inventario: "Inventario",
  dinero: "Dinero",
  caja: "Caja",
  contabilidad: "Contabilidad",
  comex: "COMEX",
  documentos: "Documentos",
  reportes: "Reportes",
  remuneraciones: "Remuneraciones",
};

export function Roles() {
  const catalog = useLoad(() => call("roles"), []);
  const [chosen, setChosen] = useState("ventas");
  return (
    <Loaded from={catalog}>
      {({ roles, permissions }) => {
        const role = roles.find(role => role.code === chosen)!;
        const saved = (role: RoleRow) =>
          catalog.set({ permissions, roles: roles.map(old => (old.code === role.code ? role : old)) });
        return (
          <div className="roles">
            <nav aria-label="Roles">
              {roles.map(({ code, name, permissions }) => (
                <button
                  key={code}
                  type="button"
                  className="side-item"
                  aria-current={code === chosen || undefined}
                  onClick={() => code !== chosen && whenLeaving(() => setChosen(code))}
                >
                  {name}
                  <small className="push" title="Permisos">
                    {permissions.length}
                  </small>
                </button>
              ))}
            </nav>
            <RoleCard key={chosen} role={role} catalog={permissions} onSaved={saved} />
          </div>
        );
      }}
    </Loaded>
  );
}

function RoleCard({
  role,
  catalog,
  onSaved,
}: {
  role: RoleRow;
  catalog: PermissionRow[];
  onSaved(role: RoleRow): void;
}) {
  const [ticked, setTicked] = useState(role.permissions);
  const holdsAll = role.code === "dueno" || role.code === "admin";
  const save = useAction(
    async () => onSaved(await call("update_role_permissions", { role: role.code, permissions: ticked })),
    { done: "Permisos guardados.", errorAsToast: true },
  );
  const changed = [...ticked].sort().join() !== role.permissions.join();
  const onlyDrafts = ticked.includes("ventas.crear") && !ticked.includes("ventas.efectuar");
  useUnsaved(changed);
  return (
    <Card
      className="role"
      title={role.name}
      subtitle={
        holdsAll
          ? "Este rol siempre tiene todos los permisos."
          : "Marca lo que este rol puede hacer. Afecta a todos los usuarios con este rol." +
            (onlyDrafts
              ? " Hoy guarda ventas, pero no puede marcarlas como efectuadas: otra persona las completa."
              : "")
      }
      actions={
        !holdsAll && (
          <Button size="sm" disabled={!changed || save.busy} onClick={save.run}>
            Guardar
          </Button>
        )
      }
    >
      <div className="permission-groups">
        {Object.entries(GROUPS).map(([area, label]) => {
          const permissions = catalog.filter(({ code }) => code.startsWith(area + "."));
          return (
            permissions.length > 0 && (
              <fieldset key={area} disabled={holdsAll}>
                <legend>{label}</legend>
                {permissions.map(({ code, description }) => (
                  <Checkbox
                    key={code}
                    label={description}
                    value={holdsAll || ticked.includes(code)}
                    onChange={on => setTicked(on ? [...ticked, code] : ticked.filter(other => other !== code))}
                  />
                ))}
              </fieldset>
            )
          );
        })}
      </div>
    </Card>
  );
}
