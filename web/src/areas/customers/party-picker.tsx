import { type ComponentProps, type ReactNode, useState } from "react";
import { flushSync } from "react-dom";
import { formatRut, present } from "../../base";
import { type Extra, Picker } from "../../ui";

/** A customer or a supplier. */
interface Party {
  uid: string;
  name: string;
  rut: string | null;
}

/** One among those that a search found. */
export const partyOption = ({ name, rut }: Party) => (
  <>
    <span className="grow breaks">{name}</span>
    {rut && <span className="muted nowrap">{formatRut(rut)}</span>}
  </>
);

export const PartyName = ({ name, rut }: { name: string; rut?: string | null }) => (
  <>
    <strong>{name}</strong>
    {rut && <span className="muted">{formatRut(rut)}</span>}
  </>
);

interface PartyPickerProps<Found> extends Omit<ComponentProps<typeof Picker<Found>>, "itemKey" | "render" | "onPick"> {
  onPick(party: Found): void;
  /** What the option that creates one begins with; false for a user who may not. */
  create: ReactNode;
  Editor(props: { name: string; onSaved(party: Found): void; onClose(): void }): ReactNode;
}

/** Finds a party, or creates one of the typed name without leaving the document. */
export function PartyPicker<Found extends Party>({
  create,
  Editor,
  extras,
  onPick,
  ...picker
}: PartyPickerProps<Found>) {
  const [creating, setCreating] = useState<string | null>(null);
  const creation = (text: string): Extra => ({
    label: (
      <>
        {create} “{text}”
      </>
    ),
    pick: () => setCreating(text),
  });
  const created = (party: Found) => {
    flushSync(() => setCreating(null)); // while its panel is open, `onPick` could give the focus to nothing behind it
    onPick(party);
  };
  return (
    <>
      <Picker<Found>
        {...picker}
        itemKey={found => found.uid}
        render={partyOption}
        onPick={found => onPick(found)}
        extras={text => present([!!create && creation(text), ...(extras?.(text) ?? [])])}
      />
      {creating !== null && <Editor name={creating} onSaved={created} onClose={() => setCreating(null)} />}
    </>
  );
}
