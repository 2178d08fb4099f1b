import { AppWindow, LockKeyhole, ShieldCheck, TriangleAlert } from "lucide-react";
import { formatInt } from "../base";
import { menuFor, useAreas } from "../core/area";
import { usePrefs } from "../core/prefs";
import { Link } from "../core/router";
import { useSession } from "../core/session";
import { Card, Kbd } from "../ui";
import { ThemePicker } from "./theme-picker";

const greeting = (hour: number) => (hour < 12 ? "Buenos días" : hour < 20 ? "Buenas tardes" : "Buenas noches");
const longDate = new Intl.DateTimeFormat("es-CL", { weekday: "long", day: "numeric", month: "long" });

export default function Home() {
  const { session, can } = useSession();
  const { prefs } = usePrefs();
  const areas = useAreas();
  const { company, audit } = session;
  const places = menuFor(areas, company.profile, prefs.extraModules, can).main.filter(item => item.id !== "inicio");
  const now = new Date();

  return (
    <div className="home">
      <header className="home-hero">
        <p>{longDate.format(now)}</p>
        <h1>{greeting(now.getHours())}</h1>
        <p>
          <strong>{company.name}</strong> está abierto y listo para trabajar.
        </p>
      </header>

      {places.length > 0 && (
        <section className="home-places" aria-label="Qué puedes hacer">
          {places.map(item => (
            <Link key={item.id} to={item.path} className="home-place">
              <span>
                <item.icon size={20} aria-hidden />
              </span>
              <strong>{item.label}</strong>
              <small className="muted">{item.text}</small>
            </Link>
          ))}
        </section>
      )}

      <div className="home-cards">
        <Card title="Hazlo tuyo" subtitle="Elige cómo quieres ver ORVANE en este computador.">
          <ThemePicker />
        </Card>
        <Card
          title="Tus datos están en este computador"
          subtitle="ORVANE no envía información a ningún servidor, no pide credenciales tributarias y funciona sin Internet. Crea respaldos periódicos desde Configuración → Respaldos."
        >
          <ul className="home-facts">
            <li>
              <LockKeyhole size={18} aria-hidden />
              <div>
                Cifrados<small className="muted">SQLCipher {session.cipher_version.split(" ")[0]}</small>
              </div>
            </li>
            <li className={audit.ok ? "text-success" : "text-danger"}>
              {audit.ok ? <ShieldCheck size={18} aria-hidden /> : <TriangleAlert size={18} aria-hidden />}
              <div>
                Auditoría {audit.ok ? `íntegra (${formatInt(audit.entries)})` : "alterada"}
                <small className="muted">Cada cambio queda anotado y encadenado al anterior.</small>
              </div>
            </li>
          </ul>
        </Card>
      </div>

      <ul className="home-tips muted">
        <li>
          <Kbd>Ctrl K</Kbd> busca o hace cualquier cosa
        </li>
        <li>
          <Kbd>Ctrl B</Kbd> contrae el menú y te da espacio
        </li>
        <li>
          <AppWindow size={16} aria-hidden /> Cada empresa se puede abrir en su propia ventana
        </li>
      </ul>
    </div>
  );
}
