import { ChevronDown, type LucideIcon, PanelLeftClose, PanelLeftOpen } from "lucide-react";
import { useCallback, useEffect, useState } from "react";
import { PROFILE_LABELS } from "../base";
import { activeItem, type MenuItem, menuFor, useAreas } from "../core/area";
import { usePrefs } from "../core/prefs";
import { Link } from "../core/router";
import { useSession } from "../core/session";
import { BusinessSwitcher } from "./businesses";
import symbol from "./simbolo.svg";

/** On a narrow window the sidebar starts collapsed, and opening it there is no choice for every day. */
export function useSidebar() {
  const { prefs, setPrefs } = usePrefs();
  const [narrow, setNarrow] = useState(() => innerWidth < 1200);
  const [override, setOverride] = useState<boolean | null>(null);

  useEffect(() => {
    const resized = () => {
      setNarrow(innerWidth < 1200);
      setOverride(null);
    };
    window.addEventListener("resize", resized);
    return () => window.removeEventListener("resize", resized);
  }, []);

  const collapsed = override ?? (prefs.sidebarCollapsed || narrow);
  const toggle = useCallback(() => {
    if (narrow) setOverride(!collapsed);
    else setPrefs({ sidebarCollapsed: !collapsed });
  }, [narrow, collapsed, setPrefs]);
  return { collapsed, toggle };
}

const keepInSight = (item: HTMLElement | null) => void item?.scrollIntoView({ block: "nearest" });

export function Sidebar({
  collapsed,
  toggle,
  logo,
  place,
}: ReturnType<typeof useSidebar> & { logo?: string | null; place?: string }) {
  const { session, can, info } = useSession();
  const { prefs, setPrefs } = usePrefs();
  const areas = useAreas();
  const { profile } = session.company;
  const menu = menuFor(areas, profile, prefs.extraModules, can);
  const active = place && activeItem(areas, place);
  const show = ({ id }: MenuItem) =>
    setPrefs(({ extraModules }) => ({ extraModules: [...extraModules.filter(extra => extra !== id), id] }));

  const link = (item: MenuItem) => (
    <Link
      key={item.id}
      to={item.path}
      ref={item === active ? keepInSight : undefined}
      className="side-item"
      aria-current={item === active ? "page" : undefined}
      title={collapsed ? item.label : undefined}
    >
      <item.icon size={19} aria-hidden />
      <span>{item.label}</span>
    </Link>
  );
  const Panel: LucideIcon = collapsed ? PanelLeftOpen : PanelLeftClose;
  return (
    <aside className={collapsed ? "side collapsed no-print" : "side no-print"}>
      <div className="side-brand">
        <img src={symbol} width={30} height={30} alt="" />
        <strong>
          ORVANE <em>ERP</em>
        </strong>
      </div>
      <div className="side-company">
        {logo && !collapsed && <img className="side-logo" src={logo} alt="" />}
        <BusinessSwitcher />
        <small>Perfil {PROFILE_LABELS[profile]}</small>
      </div>
      <nav aria-label="Módulos">
        {menu.main.map(link)}
        {menu.hidden.length > 0 && !collapsed && (
          <details className="side-more">
            <summary>
              Más módulos ({menu.hidden.length})<ChevronDown size={15} aria-hidden />
            </summary>
            <p>Ocultos por el perfil {PROFILE_LABELS[profile]}. Puedes mostrarlos igual:</p>
            {menu.hidden.map(item => (
              <button key={item.id} type="button" className="side-item" onClick={() => show(item)}>
                <item.icon size={19} aria-hidden />
                <span>{item.label}</span>
              </button>
            ))}
          </details>
        )}
      </nav>
      <footer>
        {menu.foot.map(link)}
        <button type="button" className="side-item" onClick={toggle} title="Contraer o expandir el menú (Ctrl+B)">
          <Panel size={19} aria-hidden />
          <span>{collapsed ? "Expandir menú" : "Contraer menú"}</span>
        </button>
        <small>Versión {info.version} · Gratis y local</small>
      </footer>
    </aside>
  );
}
