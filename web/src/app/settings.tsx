import { useAreas } from "../core/area";
import { SECTIONS } from "../core/paths";
import { Link } from "../core/router";
import { useSession } from "../core/session";
import { PageHeader } from "../ui";
import { UnknownPage } from "./unknown-page";

/** Without a section, or with one that the user may not see, it opens the first that he may. */
export default function SettingsPage({ section }: { section?: string }) {
  const { can } = useSession();
  const sections = useAreas()
    .flatMap(area => area.settings ?? [])
    .filter(({ right }) => !right || can(right))
    .sort((a, b) => SECTIONS.indexOf(a.id) - SECTIONS.indexOf(b.id));
  const exists = !section || SECTIONS.some(id => id === section);
  const current = sections.find(({ id }) => id === section) ?? (exists ? sections[0] : undefined);
  return (
    <div className="stack">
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
        {current ? <current.Page /> : <UnknownPage />}
      </div>
    </div>
  );
}
