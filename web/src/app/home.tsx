import { Keyboard, LockKeyhole, ShieldCheck, TriangleAlert } from "lucide-react";
import { areas } from "../areas";
import { Card, Kbd, formatInt } from "../ui";
import { menuFor } from "./area";
import { usePrefs } from "./prefs";
import { Link } from "./router";
import { useSession } from "./session";
import { ThemePicker } from "./theme-picker";

const greeting = (hour: number) => (hour < 12 ? "Buenos días" : hour < 20 ? "Buenas tardes" : "Buenas noches");
const longDate = new Intl.DateTimeFormat("es-CL", { weekday: "long", day: "numeric", month: "long" });

export default function Home() {
  const { session, can } = useSession();
  const { prefs } = usePrefs();
  const { company, audit } = session;
  const menu = menuFor(areas, company.profile, prefs.extraModules, can);
  const places = [...menu.main, ...menu.foot].filter(item => item.path !== "/inicio");
  const now = new Date();

  return (
    <div className="home">
      <header className="home-hero">
        <p>{longDate.format(now)}</p>
        <h1>{greeting(now.getHours())}</h1>
        <p><strong>{company.name}</strong> está abierto y listo para trabajar.</p>
      </header>

      <section className="home-places" aria-label="Qué puedes hacer">
        {places.map(item => (
          <Link key={item.id} to={item.path} className="home-place">
            <span><item.icon size={20} aria-hidden /></span>
            <strong>{item.label}</strong>
            <small className="muted">{item.text}</small>
          </Link>
        ))}
      </section>

      <div className="home-cards">
        <Card title="Hazlo tuyo" subtitle="Elige cómo quieres ver ORVANE en este computador.">
          <ThemePicker />
          <p className="home-tip"><Keyboard size={17} aria-hidden /><span><Kbd>Ctrl K</Kbd> abre el buscador desde cualquier parte.</span></p>
        </Card>
        <Card title="Tus datos están en este computador" subtitle="ORVANE no envía información a ningún servidor, no pide credenciales tributarias y funciona sin Internet.">
          <ul className="home-facts">
            <li>
              <LockKeyhole size={18} aria-hidden />
              <div>Cifrados<small className="muted">SQLCipher {session.cipher_version.split(" ")[0]}</small></div>
            </li>
            <li className={audit.ok ? "text-success" : "text-danger"}>
              {audit.ok ? <ShieldCheck size={18} aria-hidden /> : <TriangleAlert size={18} aria-hidden />}
              <div>Auditoría {audit.ok ? `íntegra (${formatInt(audit.entries)})` : "alterada"}<small className="muted">Cada cambio queda anotado y encadenado al anterior.</small></div>
            </li>
          </ul>
        </Card>
      </div>
    </div>
  );
}
