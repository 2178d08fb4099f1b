import { Palette, type LucideIcon } from "lucide-react";
import type { ComponentType } from "react";
import { PageHeader } from "../ui";
import { onDemand } from "./on-demand";
import { Link } from "./router";
import { UnknownPage } from "./unknown-page";

interface Section {
  id: string;
  label: string;
  icon: LucideIcon;
  page: ComponentType;
}

/** In display order; `/config` opens the first. */
const SECTIONS: Section[] = [
  { id: "apariencia", label: "Apariencia", icon: Palette, page: onDemand(() => import("./appearance")) },
];

export default function SettingsPage({ section = SECTIONS[0]!.id }: { section?: string }) {
  const current = SECTIONS.find(({ id }) => id === section);
  return (
    <div className="stack loose">
      <PageHeader title="Configuración" />
      <div className="settings">
        <nav aria-label="Secciones de configuración">
          {SECTIONS.map(({ id, label, icon: Icon }) => (
            <Link key={id} to={`/config/${id}`} className="side-item" aria-current={id === section ? "page" : undefined}>
              <Icon size={18} aria-hidden />
              <span>{label}</span>
            </Link>
          ))}
        </nav>
        {current ? <current.page key={section} /> : <UnknownPage />}
      </div>
    </div>
  );
}
