import { useEffect, useRef, useState } from "react";
import type { WorkStep } from "../../app/api";
import { Problem, useAction } from "../../app/hooks";
import { useSession } from "../../app/session";
import { call, openDialog } from "../../app/shell";
import { Button, Card, Meter, Notice, TextField, formatBytes, useToast } from "../../ui";

const MIN_PASSWORD = 8;

export default function BackupsSection() {
  const { info, can, refresh } = useSession();
  const [password, setPassword] = useState("");
  const [repeated, setRepeated] = useState("");
  const [file, setFile] = useState<string | null>(null);
  const [filePassword, setFilePassword] = useState("");
  const [created, setCreated] = useState<string | null>(null);
  const [restored, setRestored] = useState<string | null>(null);
  const toast = useToast();

  // Both may take minutes. Who goes on working elsewhere is told by a toast.
  const here = useRef(true);
  useEffect(() => {
    here.current = true;
    return () => { here.current = false; };
  }, []);
  const begin = () => {
    setCreated(null);
    setRestored(null);
  };
  const create = useAction(async () => {
    begin();
    const { file_name, size_bytes, manifest } = await call("create_backup", { password });
    const text = `Respaldo verificado ✓ — ${file_name} (${formatBytes(size_bytes)}), ${manifest.counts.customers ?? 0} clientes.`;
    if (!here.current) return toast("success", text);
    setCreated(text);
    setPassword("");
    setRepeated("");
  });
  const restore = useAction(async () => {
    begin();
    const { name } = await call("restore_backup", { path: file!, password: filePassword });
    await refresh();
    const text = `Respaldo restaurado como “${name}”. Ábrelo desde el selector de negocio.`;
    if (!here.current) return toast("success", text);
    setRestored(text);
    setFile(null);
    setFilePassword("");
  });
  const choose = async () => {
    const chosen = await openDialog({ title: "Elegir un respaldo", filters: [{ name: "Respaldo ORVANE", extensions: ["erpbackup"] }] });
    if (chosen) setFile(chosen);
  };

  const step = useLongWork(create.busy || restore.busy);
  const busy = create.busy || restore.busy || step !== null;
  const different = repeated !== "" && repeated !== password;
  const problem = create.error ?? restore.error;
  return (
    <div className="stack">
      <Card title="Crear respaldo" subtitle={<>Queda cifrado con la contraseña que elijas y se verifica al terminar. Carpeta: <span className="mono">{info.backups_dir}</span></>}>
        <form className="stack" onSubmit={event => { event.preventDefault(); create.run(); }}>
          <div className="columns">
            <TextField
              type="password" autoComplete="new-password" label="Contraseña del respaldo" hint="Mínimo 8 caracteres. Sin ella no se puede restaurar."
              value={password} onChange={setPassword}
            />
            <TextField
              type="password" autoComplete="new-password" label="Repetir contraseña" error={different && "Las contraseñas no coinciden."}
              value={repeated} onChange={setRepeated}
            />
          </div>
          <div className="actions">
            <Button type="submit" disabled={busy || !can("respaldos.crear") || [...password].length < MIN_PASSWORD || repeated !== password}>
              {create.busy ? "Trabajando…" : "Crear respaldo"}
            </Button>
          </div>
          {created && <Notice tone="success">{created}</Notice>}
        </form>
      </Card>
      <Card title="Restaurar respaldo" subtitle="Se restaura como un negocio nuevo: nunca reemplaza al actual.">
        <form className="stack" onSubmit={event => { event.preventDefault(); restore.run(); }}>
          <div className="line">
            <Button variant="secondary" disabled={busy} onClick={choose}>Elegir archivo .erpbackup</Button>
            <span className={file ? "truncate grow" : "muted"} title={file ?? undefined}>{file ?? "Ningún archivo elegido"}</span>
          </div>
          <div className="columns">
            <TextField type="password" autoComplete="off" label="Contraseña del respaldo" value={filePassword} onChange={setFilePassword} />
          </div>
          <div className="actions">
            <Button type="submit" disabled={busy || !can("respaldos.restaurar") || !file || [...filePassword].length < MIN_PASSWORD}>
              {restore.busy ? "Trabajando…" : "Restaurar"}
            </Button>
          </div>
        </form>
      </Card>
      {step && <StepBar {...step} />}
      <Problem text={problem} />
      {restored && <Notice tone="success">{restored}</Notice>}
    </div>
  );
}

/** What the program is at, also when it began before this page was opened. */
function useLongWork(busy: boolean) {
  const [step, setStep] = useState<WorkStep | null>(null);
  useEffect(() => {
    let timer = 0, left = false;
    const ask = async () => {
      const now = await call("work_progress").catch(() => null);
      if (left) return;
      setStep(now);
      if (now || busy) timer = window.setTimeout(ask, 250);
    };
    ask();
    return () => {
      left = true;
      clearTimeout(timer);
    };
  }, [busy]);
  return step;
}

const StepBar = ({ text, done_bytes, total_bytes }: WorkStep) => (
  <div className="stack tight" role="status">
    <div className="line">
      <span>{text}…</span>
      {total_bytes > 0 && <span className="muted push">{formatBytes(done_bytes)} de {formatBytes(total_bytes)}</span>}
    </div>
    <Meter label={text} value={done_bytes} max={total_bytes} />
    <small className="muted">Puedes seguir trabajando mientras tanto.</small>
  </div>
);
