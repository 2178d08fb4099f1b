import {
  type ComponentProps,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useId,
  useRef,
  useState,
} from "react";
import { normalizeText } from "../base";
import { classes } from "./controls";
import { useDropdown } from "./dropdown";
import { TextField } from "./fields";
import { markWritten } from "./written";

interface SuggestionsProps<Option> {
  id: string;
  label: string;
  field: RefObject<HTMLElement | null>;
  options: readonly Option[];
  active: number;
  /** Where the options begin that are none of those found. */
  extras?: number;
  onActive(index: number): void;
  onPick(option: NoInfer<Option>): void;
  children?: ReactNode;
}

/** A list may appear under a mouse that is only nudged while its user types. `list` changes with what is offered. */
export function useMouseThatChooses(list: unknown) {
  const resting = useRef<{ x: number; y: number }>(null);
  useEffect(() => void (resting.current = null), [list]);
  return ({ clientX: x, clientY: y }: MouseEvent) => {
    resting.current ??= { x, y };
    return Math.hypot(x - resting.current.x, y - resting.current.y) > 5;
  };
}

/** What is offered below a field. The focus stays in the field, which moves the mark and takes the marked option. */
export function Suggestions<Option extends { key: string; label: ReactNode }>({
  id,
  label,
  field,
  options,
  active,
  extras,
  onActive,
  onPick,
  children,
}: SuggestionsProps<Option>) {
  const list = useRef<HTMLDivElement>(null);
  useDropdown(true, field, list);
  const chooses = useMouseThatChooses(options[0]?.key);
  useEffect(() => {
    list.current?.querySelector("[aria-selected=true]")?.scrollIntoView({ block: "nearest" });
  }, [active]);
  return (
    <div
      ref={list}
      popover="manual"
      className="dropped suggestions"
      id={`${id} list`}
      role="listbox"
      aria-label={label}
      onMouseDown={event => event.preventDefault()}
    >
      {children}
      {options.map((option, index) => (
        <div
          key={option.key}
          id={`${id} ${index}`}
          role="option"
          aria-selected={index === active}
          className={classes("suggestion", index === extras && index > 0 && "apart")}
          onMouseMove={event => chooses(event) && onActive(index)}
          onMouseDown={event => event.button === 0 && onPick(option)}
        >
          {option.label}
        </div>
      ))}
    </div>
  );
}

interface SuggestionFieldProps extends ComponentProps<typeof TextField> {
  suggestions: readonly string[];
}

/** A text field that offers some texts and takes any other. Enter picks one only if the arrows marked it. */
export function SuggestionField({ suggestions, onChange, ...rest }: SuggestionFieldProps) {
  const id = useId();
  const input = useRef<HTMLInputElement>(null);
  const [typed, setTyped] = useState<string | null>(null); // null while nothing is offered
  const [active, setActive] = useState(-1);
  const offer = (text: string | null) => {
    setTyped(text);
    setActive(-1);
  };
  const wanted = normalizeText(typed ?? "");
  const found = suggestions.filter(text => typed !== null && text !== typed && normalizeText(text).includes(wanted));
  const pick = (text: string) => {
    onChange(text);
    markWritten(input.current);
    offer(null);
  };
  const keys = (event: KeyboardEvent) => {
    const marked = found[active];
    if (event.key === "ArrowDown" && typed === null) offer("");
    else if (event.key === "ArrowDown") setActive(Math.min(active + 1, found.length - 1));
    else if (event.key === "ArrowUp" && found.length > 0) setActive(Math.max(active - 1, -1));
    else if (event.key === "Escape" && found.length > 0) offer(null);
    else if (event.key === "Enter" && marked && !event.ctrlKey && !event.metaKey) pick(marked);
    else return;
    event.preventDefault();
  };
  return (
    <>
      <TextField
        ref={input}
        role="combobox"
        aria-expanded={found.length > 0}
        aria-controls={`${id} list`}
        aria-activedescendant={found[active] && `${id} ${active}`}
        onChange={text => {
          onChange(text);
          offer(text);
        }}
        onClick={() => offer("")}
        onBlur={() => offer(null)}
        onKeyDown={keys}
        {...rest}
      />
      {found.length > 0 && (
        <Suggestions
          id={id}
          label="Sugerencias"
          field={input}
          options={found.map(text => ({ key: text, label: text }))}
          active={active}
          onActive={setActive}
          onPick={({ key }) => pick(key)}
        />
      )}
    </>
  );
}
