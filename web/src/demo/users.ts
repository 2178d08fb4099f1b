// Who is at work, what he may do, and what he did.
import type { AuditRow, Right, UserRow } from "../base/api";
import { ROLE_CATALOG } from "../base/tables";
import { byUid, refuse } from "./operation";
import { now, part } from "./state";

export type User = Omit<UserRow, "has_password"> & { password: string | null };

const user = (id: number, username: string, display_name: string, role: string, is_active = true): User => ({
  id,
  uid: `usr-${username}`,
  username,
  display_name,
  roles: [role],
  is_active,
  password: null,
  last_login_at: null,
  created_at: "2026-01-02T12:00:00Z",
});

export const people = part(() => ({
  users: [
    user(1, "dueno", "Dueño", "dueno"),
    user(2, "vendedora", "Violeta del Mesón", "ventas"),
    user(3, "contador", "Oficina contable externa", "contador", false),
  ],
  roles: structuredClone(ROLE_CATALOG.roles),
  current: "usr-dueno" as string | null,
  lock_minutes: 15,
}));

export const signedIn = () =>
  byUid(
    people.users.filter(one => one.is_active),
    people.current,
  );

export const permissionsOf = (user: User) =>
  [...new Set(people.roles.flatMap(role => (user.roles.includes(role.code) ? role.permissions : [])))].sort();

export const can = (right: Right) => permissionsOf(me()).includes(right);

/** The user who is signed in, and holds the right if one is named. */
export function me(right?: Right): User {
  const user = signedIn() ?? refuse("Inicia sesión para continuar.", "inicio_sesion");
  if (!right || permissionsOf(user).includes(right)) return user;
  const what = ROLE_CATALOG.permissions.find(one => one.code === right)?.description.toLowerCase();
  return refuse(`No tienes permiso para ${what ?? "realizar esta acción"}.`, "sin_permiso");
}

export const audit = part(() => ({ rows: [] as AuditRow[] }));

/** An action begins with its entity, but for these. */
const ENTITIES: Record<string, string> = { oc: "orden_compra", pago: "venta", sesion: "usuario", seguridad: "negocio" };

export function log(action: string, entity_id: string | null = null, reason: string | null = null) {
  if (reason && [...reason.trim()].length > 500) refuse("El motivo no puede superar 500 caracteres.", "motivo");
  const subject = action.split(".")[0]!;
  audit.rows.unshift({
    id: audit.rows.length + 1,
    ts_utc: now(),
    user_name: signedIn()?.username ?? "sistema",
    action,
    entity: ENTITIES[subject] ?? subject,
    entity_id,
    before_json: null,
    after_json: null,
    reason,
  });
}
