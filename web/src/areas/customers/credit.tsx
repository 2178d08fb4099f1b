import { Copy, FolderDown, Lightbulb } from "lucide-react";
import { useState } from "react";
import { formatDays, formatMoney, plural } from "../../base";
import type { CreditDocInput, CustomerCredit } from "../../base/api";
import { backend, call } from "../../core/backend";
import { useSession } from "../../core/session";
import {
  Badge,
  Button,
  Card,
  classes,
  Loaded,
  Meter,
  TwoLines,
  useAction,
  useLoad,
  useToast,
  whenLeaving,
} from "../../ui";
import { CreditDocRow } from "./credit-doc";
import "./credit.css";

interface CreditPanelProps {
  uid: string;
  /** Companies have documents that people don't. */
  company: boolean;
  /** A credit document got a file. */
  onAttached(): void;
}

export function CustomerCreditPanel({ uid, company, onAttached }: CreditPanelProps) {
  const credit = useLoad(() => call("customer_credit", { uid }), [uid]);
  const { can } = useSession();
  const enabled = credit.data?.enabled;
  return (
    <Card
      title={
        <>
          Crédito{" "}
          {enabled !== undefined && (
            <Badge tone={enabled ? "success" : "neutral"}>{enabled ? "Habilitado" : "Sin crédito"}</Badge>
          )}
        </>
      }
      actions={credit.data && can("documentos.ver") && <ExportButton uid={uid} />}
    >
      <Loaded from={credit}>
        {view => (
          <div className="stack">
            {view.enabled ? (
              <Terms credit={view} />
            ) : (
              <p className="muted">
                Para venderle a crédito con plazo y cupo, habilítalo en{" "}
                <strong>Editar → Condiciones comerciales</strong>. Los respaldos son opcionales: si es un familiar o
                amigo de confianza, puedes habilitarlo sin documentos.
              </p>
            )}
            <Documents
              uid={uid}
              credit={view}
              company={company}
              onAttached={onAttached}
              onSave={async (kind, input) => credit.set(await call("save_credit_doc", { uid, kind, input }))}
            />
            {view.advice.length > 0 && (
              <div className="box stack tight">
                <h3 className="line">
                  <Lightbulb size={15} aria-hidden /> Consejos
                </h3>
                <ul className="credit-advice">
                  {view.advice.map(text => (
                    <li key={text}>{text}</li>
                  ))}
                </ul>
              </div>
            )}
            <Places />
          </div>
        )}
      </Loaded>
    </Card>
  );
}

function ExportButton({ uid }: { uid: string }) {
  const toast = useToast();
  const save = useAction(
    async () => {
      const path = await backend.choosePlace({ to: "folder", title: "Elige dónde crear la carpeta del cliente" });
      if (!path) return;
      const { files, folder } = await call("export_customer_folder", { uid, path });
      toast("success", `Carpeta lista con ${plural(files, "archivo", "archivos")}: ${folder}`);
    },
    { errorAsToast: true },
  );
  return (
    <Button
      variant="ghost"
      size="sm"
      icon={FolderDown}
      disabled={save.busy}
      onClick={() => save.run()}
      title="Crea en la carpeta que elijas una carpeta con el nombre del cliente y sus documentos de crédito"
    >
      Exportar carpeta del cliente
    </Button>
  );
}

function Terms({ credit }: { credit: CustomerCredit }) {
  const { limit_minor, available_minor, overdue_minor } = credit;
  return (
    <>
      <dl className="credit-terms">
        <div>
          <dt>Plazo</dt>
          <dd>{credit.days ? formatDays(credit.days) : "—"}</dd>
        </div>
        <div>
          <dt>Cupo</dt>
          <dd>{limit_minor === null ? "Sin cupo" : formatMoney(limit_minor)}</dd>
        </div>
        <div>
          <dt>Deuda</dt>
          <dd className={classes(overdue_minor > 0 && "text-danger")}>{formatMoney(credit.debt_minor)}</dd>
          {overdue_minor > 0 && <small className="text-danger">{formatMoney(overdue_minor)} vencido</small>}
        </div>
        <div>
          <dt>Disponible</dt>
          <dd className={classes(available_minor !== null && available_minor < 0 && "text-danger")}>
            {available_minor === null ? "—" : formatMoney(available_minor)}
          </dd>
        </div>
      </dl>
      {credit.conditions && <p className="box keep-lines">{credit.conditions}</p>}
    </>
  );
}

interface DocumentsProps extends CreditPanelProps {
  credit: CustomerCredit;
  onSave(kind: string, input: CreditDocInput): Promise<void>;
}

function Documents({ uid, credit, company, onSave, onAttached }: DocumentsProps) {
  const [open, setOpen] = useState<string | null>(null);
  const { docs_ready, docs_applicable } = credit;
  return (
    <section className="stack tight">
      <div className="line">
        <h3>Documentos de respaldo</h3>
        <small className="muted push">
          {docs_ready} de {docs_applicable} recibidos
        </small>
      </div>
      <Meter label="Documentos recibidos" tone="success" value={docs_ready} max={docs_applicable} />
      <div>
        {credit.docs
          .filter(doc => company || !doc.company_only)
          .map(doc => (
            <CreditDocRow
              key={doc.kind}
              customer={uid}
              doc={doc}
              onAttached={onAttached}
              open={open === doc.kind}
              onToggle={() => whenLeaving(() => setOpen(open === doc.kind ? null : doc.kind))}
              onSave={input => onSave(doc.kind, input)}
            />
          ))}
      </div>
    </section>
  );
}

const PLACES = [
  {
    label: "Situación tributaria de terceros",
    note: "En el SII: basta el RUT del cliente.",
    address: "https://zeus.sii.cl/cvc/stc/stc.html",
  },
  {
    label: "Carpeta tributaria electrónica",
    note: "En el SII se verifica la carpeta que te enviaron.",
    address: "https://www.sii.cl",
  },
  {
    label: "Registro de Empresas y Sociedades",
    note: "Certificados de las empresas creadas en un día.",
    address: "https://www.registrodeempresasysociedades.cl",
  },
  {
    label: "Conservador de Bienes Raíces y Comercio",
    note: "Certificados de las demás sociedades de Santiago.",
    address: "https://www.conservador.cl",
  },
  {
    label: "Boletín de informaciones comerciales",
    note: "Protestos y deudas impagas.",
    address: "https://www.boletincomercial.cl",
  },
];

function Places() {
  const toast = useToast();
  const copy = (address: string) =>
    backend.copy(address).then(
      () => toast("success", "Dirección copiada: pégala en tu navegador."),
      () => toast("danger", "No se pudo copiar; selecciona la dirección y cópiala a mano."),
    );
  return (
    <details className="credit-places">
      <summary>Dónde conseguir o verificar los documentos</summary>
      {PLACES.map(({ label, note, address }) => (
        <div key={address} className="list-row">
          <div className="grow">
            <TwoLines main={label} sub={note} />
            <small className="mono">{address}</small>
          </div>
          <Button variant="ghost" size="sm" icon={Copy} onClick={() => copy(address)}>
            Copiar
          </Button>
        </div>
      ))}
      <p className="muted small">
        ORVANE no consulta a terceros por su cuenta. Si pides un informe comercial, hazlo con autorización del cliente.
      </p>
    </details>
  );
}
