// What the shop has told the tax authority. Its records are young, so the older figures were typed in as sums.
import { atRate } from "../../areas/tax/codes";
import { addDays, mulDiv } from "../../base";
import { operations as run } from "../operations";
import { ruleValue } from "../rules";
import { clock, on } from "../state";
import { monthsAgo } from "./draw";
import { UF_E2 } from "./payroll";

const rule = (code: string) => ruleValue(code)!.value;
const PPM_RATE = 2500;

/** The purchases are whatever makes the draft come out at what was declared. */
function declare(period: string, declared91: number) {
  const vat = rule("IVA_TASA_GENERAL_PPM");
  const sum = (direction: string, sii_type: number, doc_count: number, net_minor: number, tax_minor: number) => {
    const input = { direction, sii_type, doc_count, net_minor, tax_minor, counterpart_name: "Resumen del mes" };
    return run.add_tax_document({ period, input }).result.codes[91]!;
  };
  const credit = sum("venta", 39, 412, 10_400_000, atRate(10_400_000, vat)) - declared91;
  sum("compra", 33, 14, mulDiv(credit, 1_000_000, vat), credit);
  run.mark_f29_declared({ period, declared77: 0, declared91, folio: "7000000123" });
}

function seedYears(year: number) {
  const months = Array.from({ length: 12 }, (_, before) => String(before + 1).padStart(2, "0"));
  const byMonth = (amount: (month: number) => number) => Object.fromEntries(months.map(one => [one, amount(+one)]));
  const inputs = {
    params: {
      idpc_rate_ppm: rule("IDPC_PROPYME_TASA_PPM"),
      incentive_rate_ppm: rule("INCENTIVO_14E_TASA_PPM"),
      incentive_cap_uf_e4: rule("INCENTIVO_14E_TOPE_UF_E4"),
      uf_e2: UF_E2,
    },
    ppm_factors: byMonth(month => 1_000_000 + 3000 * Math.max(11 - month, 0)),
  };
  run.save_f22_inputs({ year, inputs });

  // Until April the screen opens on the year before.
  const overrides = { 1400: 126_000_000, 1409: 74_500_000, 1411: 26_400_000, 1415: 7_800_000, 1424: 6_100_000 };
  const ppm_overrides = byMonth(() => atRate(overrides[1400] / 12, PPM_RATE));
  run.save_f22_inputs({ year: year - 1, inputs: { ...inputs, overrides, ppm_overrides } });
}

export function seedTaxes() {
  run.save_tax_profile({ profile: { regime: "14d3", ppm_rate_ppm: PPM_RATE, due_day: 20 } });
  const period = monthsAgo(2);
  on(addDays(`${monthsAgo(0)}-01`, -12), () => declare(period, 412_380));
  seedYears(Number(clock.today.slice(0, 4)));
}
