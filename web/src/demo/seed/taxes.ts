// What the shop has told the tax authority. Its records are young, so the older figures were typed in as sums.
import { addDays, atRate, mulDiv } from "../../base";
import { operations as run } from "../operations";
import { ruleValue } from "../rules";
import { clock, on } from "../state";
import { monthsAgo } from "./draw";
import { UF_E2 } from "./payroll";

const rule = (code: string) => ruleValue(code)!.value;
const PPM_RATE = 2500;

/** Net sales, goods, wages, rent and other expenses of an ordinary month, by their codes in the yearly return. */
const A_MONTH = { 1400: 10_400_000, 1409: 5_400_000, 1411: 2_840_000, 1415: 650_000, 1424: 480_000 };

/** The sales are those of the chart at home, the purchases whatever makes the draft come out at what was declared. */
function declare(period: string, declared91: number) {
  const vat = rule("IVA_TASA_GENERAL_PPM");
  const sold = run.dashboard().series.find(one => one.month === period)!.sales_minor;
  const net = mulDiv(sold, 1_000_000, 1_000_000 + vat);
  const sum = (direction: string, sii_type: number, doc_count: number, net_minor: number, tax_minor: number) => {
    const input = { direction, sii_type, doc_count, net_minor, tax_minor, counterpart_name: "Resumen del mes" };
    return run.add_tax_document({ period, input }).result.codes[91]!;
  };
  const credit = sum("venta", 39, 412, net, sold - net) - declared91;
  sum("compra", 33, 14, mulDiv(credit, 1_000_000, vat), credit);
  run.mark_f29_declared({ period, declared77: 0, declared91, folio: "7000000123" });
}

/** What the months before the records add to a year's return. */
function seedYear(year: number) {
  const months = Array.from({ length: 12 }, (_, before) => String(before + 1).padStart(2, "0"));
  const typedIn = months.filter(month => `${year}-${month}` < monthsAgo(1));
  const undeclared = typedIn.filter(month => `${year}-${month}` !== monthsAgo(2));
  const extra = Object.entries(A_MONTH).map(([code, amount]) => ({
    code: Number(code),
    amount: amount * typedIn.length,
    label: "Meses anteriores a ORVANE",
  }));
  run.save_f22_inputs({
    year,
    inputs: {
      params: {
        idpc_rate_ppm: rule("IDPC_PROPYME_TASA_PPM"),
        incentive_rate_ppm: rule("INCENTIVO_14E_TASA_PPM"),
        incentive_cap_uf_e4: rule("INCENTIVO_14E_TOPE_UF_E4"),
        uf_e2: UF_E2,
      },
      registers: { cpts_initial: 18_500_000, capital_historic: 10_000_000, rai_initial: 8_500_000 },
      extra: extra.filter(line => line.amount > 0),
      ppm_overrides: Object.fromEntries(undeclared.map(month => [month, atRate(A_MONTH[1400], PPM_RATE)])),
      ppm_factors: Object.fromEntries(months.map(month => [month, 1_000_000 + 3000 * Math.max(11 - +month, 0)])),
    },
  });
}

export function seedTaxes() {
  run.save_tax_profile({ profile: { regime: "14d3", ppm_rate_ppm: PPM_RATE, due_day: 20 } });
  const period = monthsAgo(2);
  on(addDays(`${monthsAgo(0)}-01`, -12), () => declare(period, 412_380));
  // Until April the screen opens on the year before.
  for (const back of [1, 0]) seedYear(Number(clock.today.slice(0, 4)) - back);
}
