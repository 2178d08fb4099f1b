import { useId, useLayoutEffect, useRef, useState, type ComponentProps, type FocusEvent, type ReactNode } from "react";
import { classes } from "./controls";
import { formatMoney } from "./format";
import { parseMoney, parsePercent, parseQty, plainDecimal, currencyDecimals } from "./parse";

interface FrameProps {
  /** Left out where a table's header already names the field; then give an aria-label. */
  label?: ReactNode;
  optional?: boolean;
  hint?: ReactNode;
  error?: ReactNode;
}

/** Label above, then the control, then what is wrong with it or else how to fill it. */
export function FieldFrame({ label, optional, hint, error, htmlFor, className, children }: FrameProps & { htmlFor?: string; className?: string; children: ReactNode }) {
  return (
    <div className={classes("field", className)}>
      {label && (
        <label className="field-label" htmlFor={htmlFor}>
          {label}
          {optional && <span className="faint"> (opcional)</span>}
        </label>
      )}
      {children}
      {error ? <small className="field-error" role="alert">{error}</small> : hint && <small className="muted">{hint}</small>}
    </div>
  );
}

interface TextFieldProps extends Omit<ComponentProps<"input">, "onChange" | "value">, FrameProps {
  value: string;
  onChange(text: string): void;
  /** Inside the field at its left, and at its right: an icon, "días", "%". */
  leading?: ReactNode;
  suffix?: ReactNode;
}

export function TextField({ label, optional, hint, error, leading, suffix, onChange, className, id, ...rest }: TextFieldProps) {
  const ownId = useId();
  return (
    <FieldFrame {...{ label, optional, hint, error, className }} htmlFor={id ?? ownId}>
      <span className="input-box">
        {leading && <span className="input-leading">{leading}</span>}
        <input type="text" autoComplete="off" id={id ?? ownId} aria-invalid={error ? true : undefined} onChange={event => onChange(event.target.value)} {...rest} />
        {suffix && <span className="input-suffix">{suffix}</span>}
      </span>
    </FieldFrame>
  );
}

interface SelectFieldProps<Value extends string> extends Omit<ComponentProps<"select">, "onChange" | "value">, FrameProps {
  value: Value;
  onChange(value: Value): void;
  options: readonly { value: Value; label: string }[];
}

export function SelectField<Value extends string>({ label, optional, hint, error, options, onChange, className, id, ...rest }: SelectFieldProps<Value>) {
  const ownId = useId();
  return (
    <FieldFrame {...{ label, optional, hint, error, className }} htmlFor={id ?? ownId}>
      <select id={id ?? ownId} aria-invalid={error ? true : undefined} onChange={event => onChange(event.target.value as Value)} {...rest}>
        {options.map(option => <option key={option.value} value={option.value}>{option.label}</option>)}
      </select>
    </FieldFrame>
  );
}

interface TextAreaProps extends Omit<ComponentProps<"textarea">, "onChange" | "value">, FrameProps {
  value: string;
  onChange(text: string): void;
}

export function TextArea({ label, optional, hint, error, onChange, className, id, ...rest }: TextAreaProps) {
  const ownId = useId();
  return (
    <FieldFrame {...{ label, optional, hint, error, className }} htmlFor={id ?? ownId}>
      <textarea id={id ?? ownId} rows={3} aria-invalid={error ? true : undefined} onChange={event => onChange(event.target.value)} {...rest} />
    </FieldFrame>
  );
}

interface DateFieldProps extends Omit<TextFieldProps, "value" | "onChange"> {
  /** "2026-03-05", or null while there is none. */
  value: string | null;
  onChange(date: string | null): void;
}

export function DateField({ value, onChange, ...rest }: DateFieldProps) {
  return <TextField type="date" max="9999-12-31" value={value ?? ""} onChange={text => onChange(text || null)} {...rest} />;
}

export interface NumberFieldProps extends Omit<TextFieldProps, "value" | "onChange"> {
  value: number | null;
  onChange(value: number | null): void;
}

interface Notation {
  /** The number as it is read, and as it is typed. */
  shown(value: number): string;
  typed(value: number): string;
  parse(text: string): number | null;
  complaint: string;
}

/**
 * A number that is typed as text. The owner has the value after every keystroke, null while the text is no number.
 * A text that cannot be read stays in the field and makes its form invalid, so that it is never saved as "nothing".
 */
function NumberField({ value, onChange, notation, className, error, onFocus, onBlur, ref, ...rest }: NumberFieldProps & { notation: Notation }) {
  const [text, setText] = useState<string | null>(null); // set while the user types, and as long as it cannot be read
  const [focused, setFocused] = useState(false);
  const input = useRef<HTMLInputElement | null>(null);
  const seen = useRef(value);
  const typing = useRef(false);
  const typed = (number: number | null) => (number === null ? "" : notation.typed(number));
  const unreadable = text !== null && text.trim() !== "" && notation.parse(text) === null;

  useLayoutEffect(() => input.current?.setCustomValidity(unreadable ? notation.complaint : ""), [unreadable, notation.complaint]);

  // A value that changes without a keystroke, as when the same product is added again, takes the place of the text.
  // What the owner makes of a keystroke does not: a price with tax may come back a peso off while it is being typed.
  useLayoutEffect(() => {
    const outside = value !== seen.current && !typing.current;
    seen.current = value;
    typing.current = false;
    if (outside && text !== null) setText(focused ? typed(value) : null);
  });

  const enter = (event: FocusEvent<HTMLInputElement>) => {
    const field = event.target;
    setFocused(true);
    if (!unreadable) setText(typed(value));
    requestAnimationFrame(() => document.activeElement === field && field.select());
    onFocus?.(event);
  };
  const leave = (event: FocusEvent<HTMLInputElement>) => {
    setFocused(false);
    if (!unreadable) setText(null);
    onBlur?.(event);
  };
  const type = (next: string) => {
    typing.current = true;
    setText(next);
    onChange(notation.parse(next));
  };

  return (
    <TextField
      ref={node => {
        input.current = node;
        if (typeof ref === "function") return ref(node);
        if (ref) ref.current = node;
      }}
      inputMode="decimal"
      className={classes("number-field", className)}
      value={text ?? (value === null ? "" : notation.shown(value))}
      onChange={type}
      onFocus={enter}
      onBlur={leave}
      error={error ?? (unreadable && !focused ? notation.complaint : undefined)}
      {...rest}
    />
  );
}

/** An amount in minor units. */
export function MoneyField({ currency = "CLP", ...rest }: NumberFieldProps & { currency?: string }) {
  const notation = {
    shown: (value: number) => formatMoney(value, currency),
    typed: (value: number) => plainDecimal(value, currencyDecimals(currency)),
    parse: (text: string) => parseMoney(text, currency),
    complaint: "Escribe solo números.",
  };
  return <NumberField notation={notation} {...rest} />;
}

const QTY: Notation = {
  shown: value => plainDecimal(value, 3),
  typed: value => plainDecimal(value, 3),
  parse: parseQty,
  complaint: "Escribe solo números (ej. 12 o 2,5).",
};

/** A quantity in thousandths. */
export const QtyField = (props: NumberFieldProps) => <NumberField notation={QTY} {...props} />;

const PERCENT: Notation = {
  shown: value => plainDecimal(value, 4),
  typed: value => plainDecimal(value, 4),
  parse: parsePercent,
  complaint: "Escribe un porcentaje entre 0 y 100.",
};

/** A share in parts per million, typed as a percentage. */
export const PercentField = (props: NumberFieldProps) => <NumberField notation={PERCENT} suffix="%" {...props} />;
