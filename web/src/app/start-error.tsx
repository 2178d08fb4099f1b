import { Plus, RotateCcw } from "lucide-react";
import { useState } from "react";
import { PROFILE_LABELS } from "../base";
import type { AppInfo, CompanyCreated } from "../base/api";
import { call } from "../core/backend";
import { Button, Notice, Problem, Row, submits, TwoLines, useAction } from "../ui";
import { NewBusinessPage } from "./new-business";
import { RecoveryKeyField } from "./recovery-key-field";
import { StartPage } from "./start-page";

interface StartErrorProps {
  error: string;
  info?: AppInfo;
  uid?: string;
  open(uid?: string): Promise<void>;
  onCreated(created: CompanyCreated): void;
}

/** A business that doesn't open must keep the user neither from the others nor from using its recovery key. */
export function StartErrorPage({ error, info, uid, open, onCreated }: StartErrorProps) {
  const [creating, setCreating] = useState(false);
  const [recovery, setRecovery] = useState("");
  const retry = useAction(() => open(uid));
  const recover = useAction(async () => {
    await call("recover_key", { uid: uid!, recovery });
    await open(uid);
  });

  const company = info?.companies.find(company => company.uid === uid);
  if (creating) return <NewBusinessPage onCreated={onCreated} onCancel={() => setCreating(false)} />;
  return (
    <StartPage title={company ? `No se pudo abrir ${company.name}` : "No se pudo abrir ORVANE"} wide>
      <Notice tone="danger">{error}</Notice>
      <div className="line">
        <Button variant="secondary" icon={RotateCcw} disabled={retry.busy} onClick={retry.run}>
          Reintentar
        </Button>
        {info && (
          <Button variant="ghost" icon={Plus} onClick={() => setCreating(true)}>
            Crear un negocio nuevo
          </Button>
        )}
      </div>
      {company && (
        <form className="start-section" onSubmit={submits(recover.run)}>
          <h2>¿Tienes su clave de recuperación?</h2>
          <p className="muted">
            Con ella, este computador puede volver a abrir tus datos. Un negocio restaurado de un respaldo se abre con
            la clave del negocio original.
          </p>
          <RecoveryKeyField value={recovery} onChange={setRecovery} />
          <Problem text={recover.error} />
          <Button type="submit" disabled={recover.busy || !recovery.trim()}>
            {recover.busy ? "Verificando…" : "Recuperar mi negocio"}
          </Button>
        </form>
      )}
      {info && info.companies.length > 1 && (
        <section className="start-section">
          <h2>Abrir otro negocio</h2>
          <div>
            {info.companies
              .filter(other => other !== company)
              .map(other => (
                <Row key={other.uid} onClick={() => open(other.uid)}>
                  <TwoLines main={other.name} sub={`Perfil ${PROFILE_LABELS[other.profile]}`} />
                </Row>
              ))}
          </div>
        </section>
      )}
    </StartPage>
  );
}
