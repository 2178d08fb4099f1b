import { Bell } from "lucide-react";
import { useEffect, useState } from "react";
import { formatInt } from "../../base";
import type { Alert, AlertSeverity } from "../../base/api";
import { useMayOpen } from "../../core/area";
import { call, SCREEN_FIRST_MS } from "../../core/backend";
import { linkPath } from "../../core/paths";
import { Link, useRoute } from "../../core/router";
import { DropMenu, TONE_ICONS } from "../../ui";
import "./alerts.css";

const TONES = { alta: "danger", media: "warning", info: "info" } as const;

function SeverityIcon({ severity }: { severity: AlertSeverity }) {
  const Icon = TONE_ICONS[TONES[severity]];
  return <Icon size={17} className={`alert-icon ${TONES[severity]}`} aria-hidden />;
}

export function AlertList({ alerts }: { alerts: Alert[] }) {
  const [open, setOpen] = useState<string | null>(null);
  const mayOpen = useMayOpen();
  if (alerts.length === 0) return <p className="quiet-line muted">Nada urgente. ¡Buen trabajo!</p>;
  return (
    <ul className="alert-list">
      {alerts.map(({ kind, severity, title, detail, href, action, lines, count }) => (
        <li key={kind}>
          <SeverityIcon severity={severity} />
          <div className="grow">
            <strong>{title}</strong>
            <p className="muted small">{detail}</p>
            <div className="alert-actions small">
              {mayOpen(href) && <Link to={linkPath(href)}>{action}</Link>}
              {lines.length > 0 && (
                <button
                  type="button"
                  aria-expanded={open === kind}
                  onClick={() => setOpen(open === kind ? null : kind)}
                >
                  {open === kind
                    ? "Ocultar detalle"
                    : `Ver detalle${count > lines.length ? ` (${lines.length} de ${formatInt(count)})` : ""}`}
                </button>
              )}
            </div>
            {open === kind && (
              <ul className="alert-lines box small">
                {lines.map(({ label, value, href }, place) => (
                  <li key={place}>
                    {href ? <Link to={linkPath(href)}>{label}</Link> : <span>{label}</span>}
                    <span className="push nowrap muted">{value}</span>
                  </li>
                ))}
              </ul>
            )}
          </div>
        </li>
      ))}
    </ul>
  );
}

export function AlertsBell() {
  const route = useRoute();
  const [alerts, setAlerts] = useState<Alert[] | null>(null);
  useEffect(() => {
    const timer = route && setTimeout(() => readAlerts().then(setAlerts), SCREEN_FIRST_MS);
    return () => clearTimeout(timer);
  }, [route]);

  const urgent = alerts?.filter(alert => alert.severity !== "info").length ?? 0;
  return (
    <DropMenu
      className="icon-button bell"
      aria-label={`Alertas (${urgent})`}
      title={`Alertas (${urgent})`}
      onClick={() => readAlerts().then(setAlerts)}
      face={
        <>
          <Bell size={18} aria-hidden />
          {urgent > 0 && <span className="count">{urgent}</span>}
        </>
      }
    >
      <header className="bell-header">
        <h2>Requiere tu atención</h2>
        <Link to="/inicio">Ver en el Inicio</Link>
      </header>
      <div className="bell-list">
        {alerts?.length === 0 && <p className="quiet-line muted">Todo en orden.</p>}
        {alerts?.map(alert => (
          <Link key={alert.kind} to={linkPath(alert.href)} className="menu-row">
            <SeverityIcon severity={alert.severity} />
            <span>{alert.title}</span>
          </Link>
        ))}
      </div>
    </DropMenu>
  );
}

/** Null when they cannot be read: that is no reason to disturb, nor to say that all is well. */
const readAlerts = () => call("alerts").catch(() => null);
