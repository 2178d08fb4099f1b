import { Copy } from "lucide-react";
import type { ReactNode } from "react";
import type { F29View, Note } from "../../base/api";
import { backend } from "../../core/backend";
import { Button, classes, Notice, useFields, useToast, useUnsaved } from "../../ui";

// What the screens of both forms share.

/** The month that the frame holds. Every command answers it anew, and `show` takes that over. */
export interface Month {
  view: F29View;
  show(view: F29View): void;
  editable: boolean;
}

/** A form's inputs as the user has them now. */
export interface Typed<Inputs> {
  inputs: Inputs;
  changed: boolean;
  change(change: Partial<Inputs>): void;
}

export function useTyped<Inputs>(saved: Inputs): Typed<Inputs> {
  const [inputs, change] = useFields(saved);
  const changed = !sameValues(inputs, saved);
  useUnsaved(changed);
  return { inputs, changed, change };
}

function sameValues(one: unknown, other: unknown): boolean {
  if (!(one instanceof Object && other instanceof Object)) return one === other;
  const keys = Object.keys({ ...one, ...other }) as (keyof object)[];
  return keys.every(key => sameValues(one[key], other[key]));
}

export const NoteList = ({ notes }: { notes: readonly Note[] }) => (
  <ul className="tax-notes">
    {notes.map((note, place) => (
      <li key={place}>{note.text}</li>
    ))}
  </ul>
);

export const explanations = (notes: readonly Note[]) => notes.filter(note => note.severity === "info");

/** What is missing or doubtful, if anything. */
export function Warnings({ title, notes, actions }: { title: string; notes: readonly Note[]; actions?: ReactNode }) {
  const warnings = notes.filter(note => note.severity !== "info");
  const tone = warnings.some(note => note.severity === "falta") ? "danger" : "warning";
  return (
    warnings.length > 0 && (
      <Notice tone={tone} title={title} actions={actions}>
        <NoteList notes={warnings} />
      </Notice>
    )
  );
}

/** Copies a form as rows that a spreadsheet takes. */
export function CopyCodes({ title, rows, done }: { title: string; rows: (string | number)[][]; done: string }) {
  const toast = useToast();
  const copy = () =>
    backend.copy([title, ...rows.map(row => row.join("\t"))].join("\n")).then(
      () => toast("success", done),
      () => toast("danger", "No se pudo copiar al portapapeles."),
    );
  return (
    <Button variant="secondary" icon={Copy} onClick={copy}>
      Copiar códigos
    </Button>
  );
}

interface CodeLineProps {
  code: number;
  label: string;
  strong?: boolean;
  className?: string;
  children: ReactNode;
}

/** One box of a form, in a `<dl className="tax-codes">`. */
export const CodeLine = ({ code, label, strong, className, children }: CodeLineProps) => (
  <div className={classes(strong && "strong", className)}>
    <dt>
      <span className="tax-code">{code}</span> {label}
    </dt>
    <dd>{children}</dd>
  </div>
);
