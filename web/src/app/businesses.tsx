import { AppWindow, Check, ChevronsUpDown, Plus } from "lucide-react";
import { useState } from "react";
import { choices, PROFILE_LABELS } from "../base";
import type { CompanyProfile, CompanyRef } from "../base/api";
import { call } from "../core/backend";
import { usePrefs } from "../core/prefs";
import { useSession } from "../core/session";
import {
  accentOf,
  DropMenu,
  FormDialog,
  IconButton,
  Segmented,
  TextField,
  useAction,
  useToast,
  whenLeaving,
} from "../ui";

/** The open business, and the way to the others. */
export function BusinessSwitcher() {
  const { session, info, open } = useSession();
  const { prefs } = usePrefs();
  const [adding, setAdding] = useState(false);
  const toast = useToast();
  const openWindow = useAction(
    async (uid: string) => {
      await call("open_new_window", { uid });
      toast("info", "Abriendo otra ventana…");
    },
    { errorAsToast: true },
  );

  const accent = (company: CompanyRef) => accentOf(prefs.companyAccents[company.uid]).id;
  const switchTo = (uid: string) => uid !== session.company.uid && whenLeaving(() => open(uid));

  const face = (
    <>
      <span className="company-initial" data-accent={accent(session.company)}>
        {[...session.company.name][0]?.toUpperCase()}
      </span>
      <span className="company-name">{session.company.name}</span>
      <ChevronsUpDown size={15} aria-hidden />
    </>
  );
  return (
    <>
      <DropMenu
        className="company-button"
        aria-label={`Empresa activa: ${session.company.name}`}
        title={session.company.name}
        face={face}
      >
        <h2>Tus empresas</h2>
        {info.companies.map(company => (
          <div key={company.uid} className="company-row">
            <button type="button" className="menu-row" onClick={() => switchTo(company.uid)}>
              <span className="company-dot" data-accent={accent(company)} />
              <span>
                <strong>{company.name}</strong>
                <small>Perfil {PROFILE_LABELS[company.profile]}</small>
              </span>
              {company.uid === session.company.uid && <Check size={16} aria-label="Abierta" />}
            </button>
            <IconButton
              icon={AppWindow}
              label={`Abrir ${company.name} en otra ventana`}
              onClick={() => openWindow.run(company.uid)}
            />
          </div>
        ))}
        <hr />
        <button type="button" className="menu-row" onClick={() => whenLeaving(() => setAdding(true))}>
          <Plus size={16} aria-hidden />
          Agregar empresa
        </button>
      </DropMenu>
      {adding && <AddBusinessDialog onClose={() => setAdding(false)} />}
    </>
  );
}

const PROFILE_CHOICES = choices(PROFILE_LABELS);

function AddBusinessDialog({ onClose }: { onClose(): void }) {
  const { created } = useSession();
  const [name, setName] = useState("");
  const [profile, setProfile] = useState<CompanyProfile>("negocio");
  return (
    <FormDialog
      title="Agregar empresa"
      action="Crear empresa"
      busyAction="Creando…"
      disabled={!name.trim()}
      onClose={onClose}
      onSave={async () => created(await call("create_company", { name: name.trim(), profile }))}
    >
      <p className="muted">
        Cada empresa guarda sus datos por separado y cifrados en este computador. Después podrás tener una abierta en
        cada ventana.
      </p>
      <TextField
        label="Nombre de la empresa"
        placeholder="Ej. Comercial Los Robles"
        value={name}
        onChange={setName}
        maxLength={200}
        autoFocus
      />
      <Segmented<CompanyProfile> label="Perfil" options={PROFILE_CHOICES} value={profile} onChange={setProfile} />
    </FormDialog>
  );
}
