import { Container, type LucideIcon, Package, Plane, Ship, Truck } from "lucide-react";
import { useRef, useState } from "react";
import { formatMoney, formatQty, localIso, mulDiv, sameFigure } from "../../base";
import type { CurrencyRow, ImportCost, ImportDetail, ImportStage, TransportMode } from "../../base/api";
import { backend, call } from "../../core/backend";
import { Badge, type Tone, useFields, useToast } from "../../ui";
import type { Rules } from "./scenarios";
import { STAGES } from "./terms";
import "./imports.css";

export const TRANSPORT_ICONS: Record<TransportMode, LucideIcon> = {
  maritimo: Ship,
  aereo: Plane,
  terrestre: Truck,
  courier: Package,
  multimodal: Container,
};

const TONES: Partial<Record<ImportStage, Tone>> = {
  cotizacion: "neutral",
  arribada: "accent",
  internacion: "accent",
  transporte_local: "accent",
  recibida: "success",
  cerrada: "success",
  anulada: "neutral",
};

export const StageBadge = ({ stage }: { stage: ImportStage }) => (
  <Badge tone={TONES[stage] ?? "info"} title={STAGES[stage].description}>
    {STAGES[stage].label}
  </Badge>
);

export const Warnings = ({ notes }: { notes: readonly string[] }) =>
  notes.map((note, place) => (
    <p key={place} className="small text-warning">
      {note}
    </p>
  ));

/** A form whose amount is kept as it was typed, so that passing over CLP in the list of currencies loses no cents. */
export function useFieldsInCurrency<
  Key extends string,
  Form extends Record<Key, number | null> & { currency_code: string },
>(first: () => Form, key: Key) {
  const [typed, change] = useFields(first);
  const [typedIn, setTypedIn] = useState(typed.currency_code);
  const amount: number | null = typed[key];
  const form: Form = { ...typed, [key]: amount && sameFigure(amount, typedIn, typed.currency_code) };
  const set = (part: Partial<Form>) => {
    if (key in part) setTypedIn(part.currency_code ?? typed.currency_code);
    change(part);
  };
  return [form, set] as const;
}

/** What a currency's rate becomes when it is chosen: what it had here before, or else what is known of it. */
export function useRates(known: (currency: string) => number | null) {
  const left = useRef(new Map<string, number | null>());
  return (from: { currency_code: string; rate_e6: number | null }, to: string) => {
    left.current.set(from.currency_code, from.rate_e6);
    return left.current.has(to) ? left.current.get(to)! : known(to);
  };
}

/** A step of a calculation, for `Totals`. */
export const row = (label: string, amount: number) => ({ label, value: formatMoney(amount) });

/** To the hundredth of a peso. */
export const rateText = (rate_e6: number | null) =>
  rate_e6 === null ? "—" : formatQty(mulDiv(rate_e6, 1, 10_000) * 10);

// What only helps to fill a form: without it the form still works.

export const readCurrencies = () => call("currencies").catch((): CurrencyRow[] => []);
export const lastRate = (currencies: readonly CurrencyRow[], code: string) =>
  currencies.find(currency => currency.code === code)?.last_rate_e6 ?? null;

export function readRules(): Rules {
  const rule = (code: string) => backend.ruleValue?.(code)?.value ?? null;
  return {
    vat_ppm: rule("IVA_TASA_GENERAL_PPM"),
    duty_ppm: rule("ARANCEL_GENERAL_PPM"),
    notional_ppm: rule("SEGURO_TEORICO_PPM"),
    platform_max: rule("COMEX_PLATAFORMA_MAX_USD_CENTS"),
    courier_max: rule("COMEX_COURIER_MAX_USD_CENTS"),
    no_agent_max: rule("COMEX_CARGA_SIN_AGENTE_MAX_USD_CENTS"),
  };
}

export const hasArrived = ({ items }: ImportDetail) => items.some(item => item.received_milli > 0);

/** Where a folder's costs stand in the books and in the F29. */
export function daysOf(costs: readonly ImportCost[]) {
  const real = costs.filter(cost => cost.status === "vigente" && !cost.is_estimate);
  const day = (cost: ImportCost) => cost.cost_date ?? localIso(new Date(cost.created_at));
  const owed = real.filter(cost => cost.payable_amount_minor !== null);
  return {
    booked: owed.flatMap(cost => [day(cost), ...cost.payments.map(payment => payment.date)]),
    taxed: real.filter(cost => cost.kind === "iva_importacion" || cost.recoverable_tax).map(day),
  };
}

export interface FolderProps {
  folder: ImportDetail;
  onChange(folder: ImportDetail): void;
}
export interface DialogProps extends FolderProps {
  onClose(): void;
}

/** How every dialog of a folder ends: the page takes the answer, and a toast tells of it. */
export function useDone({ onChange, onClose }: DialogProps) {
  const toast = useToast();
  return (folder: ImportDetail, text: string) => {
    onChange(folder);
    onClose();
    toast("success", text);
  };
}
