import { type documentTotals, formatMoney, formatPpm } from "../../base";
import { usePrefs } from "../../core/prefs";
import { Totals } from "../../ui";

interface TypedTotalsProps {
  totals: ReturnType<typeof documentTotals>;
  rate_ppm: number | null;
  taxLabel: string;
  /** Where the rate is from. */
  ruleSource?: string | null;
}

/** What a document comes to while it is being written. */
export function TypedTotals({ totals, rate_ppm, taxLabel, ruleSource }: TypedTotalsProps) {
  const { term } = usePrefs();
  const taxed = rate_ppm !== null;
  return (
    <Totals
      items={[
        totals.discount_minor > 0 && { label: "Descuentos", value: `− ${formatMoney(totals.discount_minor)}` },
        !taxed && { label: "Subtotal", value: formatMoney(totals.exempt_minor) },
        taxed && { label: term("neto"), value: formatMoney(totals.net_minor) },
        taxed && totals.exempt_minor > 0 && { label: term("exento"), value: formatMoney(totals.exempt_minor) },
        taxed && {
          label: `${taxLabel} (${formatPpm(rate_ppm, 4)})`,
          value: formatMoney(totals.tax_minor),
          title: ruleSource ?? undefined,
        },
        { label: "Total", value: formatMoney(totals.total_minor), strong: true },
      ]}
    />
  );
}
