import { CornerDownLeft, Search } from "lucide-react";
import { useLayoutEffect, useRef, useState, type KeyboardEvent } from "react";
import { areas } from "../areas";
import { Kbd } from "../ui";
import { areaEntries, matchEntries, type Entry } from "./palette-entries";
import { usePrefs } from "./prefs";
import { navigate } from "./router";

const MOST = 40;

function usePrefEntries(): Entry[] {
  const { prefs, setPrefs } = usePrefs();
  const dark = prefs.theme === "oscuro";
  const simple = prefs.view === "simple";
  return [
    {
      group: "Preferencias",
      title: dark ? "Usar tema claro" : "Usar tema oscuro",
      words: "tema oscuro claro modo noche",
      run: () => setPrefs({ theme: dark ? "claro" : "oscuro" }),
    },
    {
      group: "Preferencias",
      title: simple ? "Cambiar a vista Contador" : "Cambiar a vista Simple",
      words: "vista contador simple contable",
      run: () => setPrefs({ view: simple ? "contador" : "simple" }),
    },
  ];
}

export function SearchPalette({ onClose }: { onClose(): void }) {
  const [text, setText] = useState("");
  const [selected, setSelected] = useState(0);
  const dialog = useRef<HTMLDialogElement>(null);
  const prefEntries = usePrefEntries();
  const entries = matchEntries([...areaEntries(areas, navigate), ...prefEntries], text).slice(0, MOST);

  useLayoutEffect(() => {
    const opened = dialog.current!;
    opened.showModal();
    return () => opened.close();
  }, []);
  useLayoutEffect(() => void dialog.current?.querySelector("[aria-selected=true]")?.scrollIntoView({ block: "nearest" }), [selected]);

  function run(entry: Entry | undefined) {
    if (!entry) return;
    onClose();
    entry.run();
  }
  function type(typed: string) {
    setText(typed);
    setSelected(0);
  }
  function press(event: KeyboardEvent) {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step) setSelected(Math.max(0, Math.min(entries.length - 1, selected + step)));
    else if (event.key === "Enter") run(entries[selected]);
    else return;
    event.preventDefault();
  }

  return (
    <dialog ref={dialog} className="palette" aria-label="Buscar o ejecutar" onClose={onClose} onClick={event => event.target === dialog.current && onClose()}>
      <label className="palette-search">
        <Search size={18} aria-hidden />
        <input
          role="combobox" aria-expanded aria-controls="palette-list" aria-activedescendant={entries[selected] && `palette-${selected}`}
          placeholder="Busca clientes, productos, ventas… o escribe una acción"
          value={text} onChange={event => type(event.target.value)} onKeyDown={press} autoFocus spellCheck={false}
        />
      </label>
      <ul id="palette-list" role="listbox" aria-label="Resultados">
        {entries.map((entry, place) => (
          <li key={entry.group + entry.title} role="presentation">
            {entry.group !== entries[place - 1]?.group && <h2>{entry.group}</h2>}
            <div
              id={`palette-${place}`} role="option" aria-selected={place === selected} className="palette-entry"
              onMouseMove={() => setSelected(place)} onClick={() => run(entry)}
            >
              {entry.title}
              <CornerDownLeft size={14} aria-hidden />
            </div>
          </li>
        ))}
        {entries.length === 0 && <li className="palette-none">Sin resultados para “{text}”.</li>}
      </ul>
      <footer>
        <span><Kbd>↑</Kbd><Kbd>↓</Kbd> moverse</span>
        <span><Kbd>Enter</Kbd> abrir</span>
        <span>Todo se busca en tu computador</span>
      </footer>
    </dialog>
  );
}
