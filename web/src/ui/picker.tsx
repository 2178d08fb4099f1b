import { Search } from "lucide-react";
import { type KeyboardEvent, type ReactNode, type Ref, useEffect, useId, useRef, useState } from "react";
import { errorText } from "../core/backend";
import { Button, classes } from "./controls";
import { useDropdown } from "./dropdown";
import { FieldFrame } from "./fields";

export interface Extra {
  label: ReactNode;
  pick(): void;
}

interface PickerProps<Item> {
  label: string;
  /** The label only names the field for screen readers. */
  bare?: boolean;
  optional?: boolean;
  hint?: ReactNode;
  error?: ReactNode;
  placeholder?: string;
  search(text: string): Promise<readonly Item[]>;
  itemKey(item: Item): string;
  render(item: Item): ReactNode;
  onPick(item: NoInfer<Item>, text: string): void;
  /** Below what was found: “Crear cliente …”. Asked only when something is typed. */
  extras?(text: string): Extra[];
  /** Enter, though nothing was found and there are no extras either. */
  onNothing?(text: string): void;
  limit?: number;
  /** Lists nothing before something is typed. */
  onlyTyped?: boolean;
  /** The chosen record stands in the field's place until the user changes it. */
  chosen?: ReactNode;
  changeLabel?: string;
  onClear?(): void;
  autoFocus?: boolean;
  className?: string;
  ref?: Ref<HTMLInputElement>;
}

const KEYSTROKE_PAUSE = 80;

/**
 * Finds a record while the user types. He may press Enter before the list arrives: the first hit for what he typed is
 * then picked as soon as it is known. A failed search picks nothing.
 */
export function Picker<Item>(props: PickerProps<Item>) {
  const { label, bare, optional, hint, error, chosen, changeLabel = "Cambiar", onClear, className } = props;
  const id = useId();
  const [cleared, setCleared] = useState(false);
  return (
    <FieldFrame label={!bare && label} optional={optional} hint={hint} error={error} htmlFor={id} className={className}>
      {chosen ? (
        <div className="picked">
          <div className="grow">{chosen}</div>
          {onClear && (
            <Button
              size="sm"
              variant="ghost"
              onClick={() => {
                setCleared(true);
                onClear();
              }}
            >
              {changeLabel}
            </Button>
          )}
        </div>
      ) : (
        <PickerField {...props} id={id} autoFocus={props.autoFocus || cleared} />
      )}
    </FieldFrame>
  );
}

interface Found<Item> {
  text: string;
  items: readonly Item[];
  error?: string;
}

function PickerField<Item>({
  id,
  label,
  placeholder,
  search,
  itemKey,
  render,
  onPick,
  extras,
  onNothing,
  limit = 8,
  onlyTyped,
  autoFocus,
  ref,
}: PickerProps<Item> & { id: string }) {
  const [text, setText] = useState("");
  const [open, setOpen] = useState(false);
  const [active, setActive] = useState(0);
  const [eager, setEager] = useState(false); // Enter came before the answer
  const [found, setFound] = useState<Found<Item> | null>(null);
  const box = useRef<HTMLDivElement>(null);
  const list = useRef<HTMLDivElement>(null);

  const wanted = text.trim();
  const searching = open && (wanted !== "" || !onlyTyped);
  const answered = found?.text === wanted;

  useEffect(() => {
    if (!searching || answered) return;
    let stale = false;
    const take = (answer: Found<Item>) => {
      if (stale) return;
      setFound(answer);
      setActive(answer.error ? -1 : 0);
    };
    const ask = () =>
      search(wanted).then(
        items => take({ text: wanted, items: items.slice(0, limit) }),
        problem => take({ text: wanted, items: [], error: errorText(problem) }),
      );
    const timer = setTimeout(ask, eager || !wanted ? 0 : KEYSTROKE_PAUSE);
    return () => {
      stale = true;
      clearTimeout(timer);
    };
  }, [searching, answered, wanted, eager]);

  const options =
    !found || !answered
      ? []
      : [
          ...found.items.map(item => ({ key: itemKey(item), label: render(item), pick: () => onPick(item, wanted) })),
          ...(wanted && extras ? extras(wanted) : []).map((extra, index) => ({ key: `extra ${index}`, ...extra })),
        ];

  const pick = (option: Extra | undefined) => {
    if (!option) {
      if (!found?.error) onNothing?.(wanted);
      return;
    }
    setText("");
    setOpen(false);
    setFound(null);
    option.pick();
  };
  useEffect(() => {
    if (!eager || !answered) return;
    setEager(false);
    if (!found.error) pick(options[0]);
  }, [eager, answered]);

  const type = (next: string) => {
    setText(next);
    setOpen(true);
    setEager(false);
    setActive(0);
  };
  const close = () => {
    setOpen(false);
    setEager(false);
    setFound(null); // the next opening reads again: the record may have been created meanwhile
  };
  const keys = (event: KeyboardEvent) => {
    if (event.ctrlKey || event.metaKey || event.altKey) return;
    if (event.key === "Enter" && (wanted || (open && options.length))) {
      if (open && answered) pick(options[active]);
      else {
        setOpen(true);
        setEager(true);
      }
    } else if (event.key === "ArrowDown" && !open) setOpen(true);
    else if (event.key === "ArrowDown") setActive(Math.min(active + 1, options.length - 1));
    else if (event.key === "ArrowUp" && open) setActive(Math.max(active - 1, 0));
    else if (event.key === "Escape" && open) close();
    else return;
    event.preventDefault();
    event.stopPropagation();
  };

  const visible = searching && answered && (options.length > 0 || !!found.error);
  useDropdown(visible, box, list);
  useEffect(() => {
    list.current?.querySelector("[aria-selected=true]")?.scrollIntoView({ block: "nearest" });
  }, [active, visible]);

  return (
    <div ref={box} className="input-box">
      <span className="input-leading">
        <Search size={16} aria-hidden />
      </span>
      <input
        ref={ref}
        id={id}
        type="text"
        autoComplete="off"
        role="combobox"
        aria-label={label}
        aria-expanded={visible}
        aria-controls={`${id} list`}
        aria-activedescendant={visible && active >= 0 ? `${id} ${active}` : undefined}
        placeholder={placeholder}
        value={text}
        autoFocus={autoFocus}
        onChange={event => type(event.target.value)}
        onFocus={() => setOpen(true)}
        onClick={() => setOpen(true)}
        onBlur={close}
        onKeyDown={keys}
      />
      {visible && (
        <div
          ref={list}
          popover="manual"
          className="suggestions"
          id={`${id} list`}
          role="listbox"
          aria-label={label}
          onMouseDown={event => event.preventDefault()}
        >
          {found.error && (
            <p className="suggestion-error" role="alert">
              {found.error}
            </p>
          )}
          {options.map((option, index) => (
            <div
              key={option.key}
              id={`${id} ${index}`}
              role="option"
              aria-selected={index === active}
              className={classes("suggestion", index === found.items.length && index > 0 && "apart")}
              onMouseMove={() => setActive(index)}
              onMouseDown={event => event.button === 0 && pick(option)}
            >
              {option.label}
            </div>
          ))}
        </div>
      )}
    </div>
  );
}
