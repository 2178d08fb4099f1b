import { call } from "../../core/backend";
import { useLoad } from "../../ui";

/** The rate that the business's documents use, in parts per million; null when it calculates no VAT. */
export function useVatRate(): number | null {
  const { data } = useLoad(() => call("business"), []);
  return data?.tax_enabled ? data.tax_rate_ppm : null;
}
