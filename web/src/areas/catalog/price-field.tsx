import { formatMoney, formatPpm, grossFromNet, netFromGross } from "../../base";
import { FieldNote, MoneyField } from "../../ui";
import type { TypedPrice } from "./pricing";

interface PriceFieldProps {
  value: TypedPrice;
  rate: number | null;
  taxable: boolean;
  label?: string;
  onChange(price: TypedPrice): void;
}

/** A price that can be typed with or without VAT. */
export function PriceField({ value, rate, taxable, label = "Precio de venta", onChange }: PriceFieldProps) {
  const { net, gross } = value;
  const typeNet = (typed: number | null) => onChange({ net: typed, gross: null });
  if (rate === null || !taxable)
    return (
      <MoneyField
        label={rate === null ? label : `${label} (exento de IVA)`}
        hint={
          rate === null && "Si vendes con IVA, anota antes tu tasa en Mi negocio: así podrás escribirlo con o sin IVA."
        }
        value={net}
        onChange={typeNet}
      />
    );
  const paid = net === null ? null : (gross ?? grossFromNet(net, rate));
  return (
    <div className="stack tight">
      <div className="columns">
        <MoneyField
          label={`${label} (Con IVA)`}
          hint="Lo que paga el cliente."
          value={paid}
          onChange={typed => onChange({ net: typed === null ? null : netFromGross(typed, rate), gross: typed })}
        />
        <MoneyField
          label="Precio neto (sin IVA)"
          hint="Se calcula solo; también puedes escribirlo."
          value={net}
          onChange={typeNet}
        />
      </div>
      <FieldNote
        lasting
        hint={
          !!net && (
            <>
              Neto {formatMoney(net)} + IVA {formatPpm(rate, 4)} {formatMoney(paid! - net)} = {formatMoney(paid!)}
            </>
          )
        }
      />
    </div>
  );
}
