import { CornerDownLeft, Search } from "lucide-react";
import { type KeyboardEvent, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { useAreas } from "../core/area";
import { call } from "../core/backend";
import { usePrefs } from "../core/prefs";
import { navigate } from "../core/router";
import { useSession } from "../core/session";
import { Kbd, raiseToasts, useLoad } from "../ui";
import { areaEntries, type Entry, hitEntries, matchEntries } from "./palette-entries";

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

/**
 * The records that hold the typed text. Those of an older text stay until the new ones arrive;
 * a failed search finds none.
 */
function useHits(text: string) {
  const wanted = text.trim();
  const find = async () => (wanted.length < 2 ? [] : call("global_search", { query: wanted }).catch(() => []));
  const { data } = useLoad(async () => ({ wanted, hits: await find() }), [wanted], 90);
  return { hits: data?.hits, answered: data?.wanted === wanted };
}

export function SearchPalette({ onClose }: { onClose(): void }) {
  const [text, setText] = useState("");
  const [selected, setSelected] = useState(0);
  const dialog = useRef<HTMLDialogElement>(null);
  const prefEntries = usePrefEntries();
  const areas = useAreas();
  const { can } = useSession();
  const { hits, answered } = useHits(text);
  const [eager, setEager] = useState(false); // Enter came before the answer
  const entries = [
    ...hitEntries(hits ?? [], navigate),
    ...matchEntries([...areaEntries(areas, can, navigate), ...prefEntries], text),
  ].slice(0, MOST);

  useLayoutEffect(() => {
    const opened = dialog.current!;
    opened.showModal();
    raiseToasts();
    return () => opened.close();
  }, []);
  useLayoutEffect(
    () => void dialog.current?.querySelector("[aria-selected=true]")?.scrollIntoView({ block: "nearest" }),
    [selected],
  );

  useEffect(() => setSelected(0), [hits]);
  const runFirst = useEffectEvent(() => run(entries[0]));
  useEffect(() => {
    if (eager && answered) runFirst();
  }, [eager, answered]);

  function run(entry: Entry | undefined) {
    if (!entry) return;
    onClose();
    entry.run();
  }
  function type(typed: string) {
    setText(typed);
    setSelected(0);
    setEager(false);
  }
  function press(event: KeyboardEvent) {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step) setSelected(Math.max(0, Math.min(entries.length - 1, selected + step)));
    else if (event.key === "Enter" && !answered) setEager(true);
    else if (event.key === "Enter") run(entries[selected]);
    else return;
    event.preventDefault();
  }

  return (
    <dialog
      ref={dialog}
      className="palette"
      aria-label="Buscar o ejecutar"
      onClose={onClose}
      onClick={event => event.target === dialog.current && onClose()}
    >
      <label className="palette-search">
        <Search size={18} aria-hidden />
        <input
          role="combobox"
          aria-expanded
          aria-controls="palette-list"
          aria-activedescendant={entries[selected] && `palette-${selected}`}
          aria-label="Buscar"
          placeholder="Busca clientes, productos, ventas… o escribe una acción"
          value={text}
          onChange={event => type(event.target.value)}
          onKeyDown={press}
          autoFocus
          spellCheck={false}
        />
      </label>
      <Results text={text} entries={entries} selected={selected} onSelect={setSelected} onRun={run} />
      <Keys />
    </dialog>
  );
}

interface ResultsProps {
  text: string;
  entries: Entry[];
  selected: number;
  onSelect(place: number): void;
  onRun(entry: Entry): void;
}

const Results = ({ text, entries, selected, onSelect, onRun }: ResultsProps) => (
  <ul id="palette-list" role="listbox" aria-label="Resultados">
    {entries.map((entry, place) => (
      <li key={entry.group + entry.title + entry.words} role="presentation">
        {entry.group !== entries[place - 1]?.group && <h2>{entry.group}</h2>}
        <div
          id={`palette-${place}`}
          role="option"
          aria-selected={place === selected}
          className="palette-entry"
          onMouseMove={() => onSelect(place)}
          onClick={() => onRun(entry)}
        >
          <span className="grow truncate">
            {entry.title} {entry.subtitle && <small className="muted">{entry.subtitle}</small>}
          </span>
          <CornerDownLeft size={14} aria-hidden />
        </div>
      </li>
    ))}
    {entries.length === 0 && <li className="palette-none">Sin resultados para “{text}”.</li>}
  </ul>
);

const Keys = () => (
  <footer>
    <span>
      <Kbd>↑</Kbd>
      <Kbd>↓</Kbd> moverse
    </span>
    <span>
      <Kbd>Enter</Kbd> abrir
    </span>
    <span>Todo se busca en tu computador</span>
  </footer>
);
