import { type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from "react";
import { errorText } from "../core/backend";
import { useLeaveQuestion, useUnsaved, whenLeaving } from "../core/unsaved";
import { Button } from "./controls";
import { Drawer, Modal } from "./dialogs";
import { TextArea } from "./fields";
import { Problem, submits, useAction } from "./hooks";
import { refusedField } from "./refused";
import { onWriting, useWritten } from "./written";

/** For what is typed into `fields`: until `written` is taken back, leaving asks. */
export function useTyped() {
  const fields = useRef<HTMLDivElement>(null);
  const written = useWritten(fields);
  useUnsaved(() => written.current);
  return { fields, written };
}

/**
 * Saving what stands in `fields`: once at a time, never with a field that could not be read, and until then
 * leaving asks. What `onSave` throws is the error to show.
 */
export function useSaving(onSave: () => Promise<unknown>, disabled = false) {
  const { fields, written } = useTyped();
  const [unreadable, setUnreadable] = useState<string | null>(null);
  useEffect(() => (unreadable ? onWriting(() => setUnreadable(null)) : undefined), [unreadable]);
  const refusal = useRef<string | null>(null);
  const { run, busy, error } = useAction(async () => {
    const before = written.current;
    written.current = false; // what it does on success is no way out
    await onSave().catch(problem => {
      written.current ||= before;
      refusal.current = errorText(problem);
      throw problem;
    });
  });

  const save = async () => {
    if (busy) return;
    const form = fields.current;
    const focused = document.activeElement;
    const field = form?.querySelector<HTMLInputElement>("input:invalid");
    setUnreadable(
      field
        ? `${field.ariaLabel ?? field.labels?.[0]?.textContent ?? "Revisa este dato"}: ${field.validationMessage}`
        : null,
    );
    field?.checkValidity();
    refusal.current = null;
    if (!field && !disabled) await run();

    // What is to be mended matters more than the notice, which scrolls into view too.
    const moved = document.activeElement !== focused && form?.contains(document.activeElement);
    const place =
      field ?? (moved ? document.activeElement : form && refusal.current && refusedField(form, refusal.current));
    if (!(place instanceof HTMLElement)) return;
    place.focus();
    requestAnimationFrame(() => place.scrollIntoView({ block: "center" }));
  };
  return { fields, save, busy, written, error: unreadable ?? error };
}

/** A few fields that stand in a page, saved by the button beside them. */
export function LineForm({ onSave, children }: { onSave(): Promise<unknown>; children: ReactNode }) {
  const { fields, save, busy, error } = useSaving(onSave);
  return (
    <form noValidate onSubmit={submits(save)}>
      <div ref={fields} className="stack">
        <div className="field-line">
          {children}
          <Button type="submit" className="beside-field" disabled={busy}>
            Guardar
          </Button>
        </div>
        <Problem text={error} />
      </div>
    </form>
  );
}

interface FormProps {
  title: ReactNode;
  subtitle?: ReactNode;
  /** What the button says, and what it says while it works. */
  action: string;
  busyAction?: string;
  danger?: boolean;
  disabled?: boolean;
  /** It proposes what is left to do, which Enter after Enter would do as well. */
  once?: boolean;
  /** Does the work, tells of it and closes. What it throws is shown here, and everything typed stays. */
  onSave(): Promise<unknown>;
  /** Another way to save, beside the main one. */
  further?: { action: string; onSave(): Promise<unknown> };
  onClose(): void;
  children?: ReactNode;
}

function useForm(
  { action, busyAction = "Guardando…", danger, disabled, once, onSave, further, onClose, children }: FormProps,
  asks: boolean,
) {
  const chosen = useRef(onSave);
  const { fields, busy, written, error, ...saving } = useSaving(() => chosen.current(), disabled);
  const save = (way = onSave) => {
    chosen.current = way;
    saving.save();
  };
  const keys = (event: KeyboardEvent) => {
    const inField = event.target instanceof HTMLInputElement && !["checkbox", "search"].includes(event.target.type);
    if (event.key !== "Enter" || event.defaultPrevented || !(inField || event.ctrlKey || event.metaKey)) return;
    event.preventDefault();
    save();
  };
  const close = () => {
    if (!busy) whenLeaving(onClose, asks && written.current);
  };
  return {
    onClose: close,
    once: once && busy,
    footer: (
      <>
        <Problem text={error} />
        <Button variant="ghost" onClick={close} disabled={busy}>
          Cancelar
        </Button>
        {further && (
          <Button variant="secondary" onClick={() => save(further.onSave)} disabled={disabled || busy}>
            {further.action}
          </Button>
        )}
        <Button variant={danger ? "danger" : "primary"} onClick={() => save()} disabled={disabled || busy}>
          {busy ? busyAction : action}
        </Button>
      </>
    ),
    children: (
      <div ref={fields} className="stack" onKeyDown={keys}>
        {children}
      </div>
    ),
  };
}

/** A record's form in a side panel. */
export function FormPanel({ width, ...form }: FormProps & { width?: number }) {
  return <Drawer title={form.title} subtitle={form.subtitle} width={width} {...useForm(form, true)} />;
}

/** A question or a small form over the page. Only a large one holds enough to ask before it closes. */
export function FormDialog({ size, ...form }: FormProps & { size?: "sm" | "md" | "lg" }) {
  return <Modal title={form.title} subtitle={form.subtitle} size={size} {...useForm(form, size === "lg")} />;
}

interface ReasonDialogProps extends Omit<FormProps, "onSave" | "disabled"> {
  placeholder?: string;
  /** Characters that a reason needs. */
  least?: number;
  onSave(reason: string): Promise<unknown>;
}

/** Asks why, since the answer goes into the audit trail. */
export function ReasonDialog({ placeholder, least = 1, onSave, children, danger = true, ...form }: ReasonDialogProps) {
  const [reason, setReason] = useState("");
  return (
    <FormDialog
      size="sm"
      danger={danger}
      disabled={reason.trim().length < least}
      onSave={() => onSave(reason.trim())}
      {...form}
    >
      {children && <div>{children}</div>}
      <TextArea
        label="Motivo"
        value={reason}
        onChange={setReason}
        placeholder={placeholder}
        maxLength={500}
        autoFocus
      />
    </FormDialog>
  );
}

/** Stands once in the window, for all that is unsaved in it. */
export function LeaveQuestion({ loss = "Lo que escribiste aquí se perderá." }: { loss?: string }) {
  const question = useLeaveQuestion();
  if (!question) return null;
  const leave = async () => {
    question.close();
    question.leave();
  };
  return (
    <FormDialog
      size="sm"
      title="¿Salir sin guardar?"
      action="Salir sin guardar"
      danger
      onClose={question.close}
      onSave={leave}
    >
      {loss}
    </FormDialog>
  );
}
