import { Coins, DatabaseBackup, Hash, type LucideIcon, Palette, ShieldCheck, Store, Users } from "lucide-react";
import type { ComponentType } from "react";
import { PageHeader } from "../ui";
import { onDemand } from "./on-demand";
import { Link } from "./router";
import { useSession } from "./session";
import { UnknownPage } from "./unknown-page";

interface Section {
  id: string;
  label: string;
  icon: LucideIcon;
  right?: string;
  page: ComponentType;
}

/** In display order; `/config` opens the first that the user may see. */
const SECTIONS: Section[] = [
  {
    id: "negocio",
    label: "Mi negocio",
    icon: Store,
    right: "config.ver",
    page: onDemand(() => import("../areas/business/profile")),
  },
  { id: "usuarios", label: "Usuarios y roles", icon: Users, page: onDemand(() => import("../areas/security/users")) },
  {
    id: "numeracion",
    label: "Numeración",
    icon: Hash,
    right: "config.ver",
    page: onDemand(() => import("../areas/business/numbering")),
  },
  { id: "monedas", label: "Monedas", icon: Coins, page: onDemand(() => import("../areas/business/currencies")) },
  {
    id: "respaldos",
    label: "Respaldos",
    icon: DatabaseBackup,
    page: onDemand(() => import("../areas/business/backups")),
  },
  {
    id: "seguridad",
    label: "Seguridad y auditoría",
    icon: ShieldCheck,
    page: onDemand(() => import("../areas/security/security")),
  },
  { id: "apariencia", label: "Apariencia", icon: Palette, page: onDemand(() => import("./appearance")) },
];

export default function SettingsPage({ section }: { section?: string }) {
  const { can } = useSession();
  const sections = SECTIONS.filter(({ right }) => !right || can(right));
  const exists = !section || SECTIONS.some(({ id }) => id === section);
  const current = sections.find(({ id }) => id === section) ?? (exists ? sections[0] : undefined);
  return (
    <div className="stack loose">
      <PageHeader title="Configuración" />
      <div className="settings">
        <nav aria-label="Secciones de configuración">
          {sections.map(({ id, label, icon: Icon }) => (
            <Link
              key={id}
              to={`/config/${id}`}
              className="side-item"
              aria-current={id === current?.id ? "page" : undefined}
            >
              <Icon size={18} aria-hidden />
              <span>{label}</span>
            </Link>
          ))}
        </nav>
        {current ? <current.page /> : <UnknownPage />}
      </div>
    </div>
  );
}
