import { Plus } from "lucide-react";
import { useMemo, useState } from "react";
import { currencyDecimals, formatMoney, formatPpm, newKey, unitsText } from "../../base";
import type { CurrencyRow, ProductSummary } from "../../base/api";
import { useSession } from "../../core/session";
import {
  Button,
  Card,
  type LineColumn,
  LineEditor,
  Loaded,
  Notice,
  RateField,
  SelectField,
  Totals,
  useLoad,
  useTyped,
} from "../../ui";
import { pesosOf } from "../catalog/pricing";
import {
  type ExportSale,
  exportMargin,
  leastUnitPrice,
  missingSellerCosts,
  SALE_INCOTERMS,
  type SaleIncoterm,
} from "./export-margin";
import { GoodsEditor } from "./goods-editor";
import { lastRate, readCurrencies, useRates, Warnings } from "./shared";

export function ExportSimulation() {
  const currencies = useLoad(readCurrencies, []);
  return (
    <>
      <Notice title="Simulación de rentabilidad">
        Calcula si te conviene exportar con el costo promedio de tus productos. No emite documentos de exportación.
        Ingresa los costos sin IVA: la exportación se documenta con factura de exportación (exenta, código 110) y una
        declaración de salida (DUS), y como exportador puedes recuperar el IVA de tus compras (art. 36 del DL 825).
        Hasta cierto monto puedes tramitar el DUS sin agente; sobre eso, con agente. El reintegro simplificado es para
        productos que fabricas con insumos: en reventa normalmente no aplica. Valida el tipo de cambio de registro con
        tu contador.
      </Notice>
      <Loaded from={currencies}>{currencies => <Simulation currencies={currencies} />}</Loaded>
    </>
  );
}

const newLine = (product: ProductSummary | null, text: string) => ({
  key: newKey(),
  product_uid: product?.uid ?? null,
  description: product?.name ?? text,
  qty_milli: 1000,
  unit_price_minor: 0,
  unit_cost_e4: product?.cost_e4 ?? 0,
});
type Line = ReturnType<typeof newLine>;

const lineColumns = (currency: string, seesCosts: boolean): (LineColumn<Line> | false)[] => [
  { key: "product", header: "Producto", render: line => line.description },
  { kind: "qty", field: "qty_milli", header: "Cantidad", width: "5.5rem" },
  { kind: "money", field: "unit_price_minor", header: `Precio (${currency})`, width: "7.5rem", currency },
  seesCosts && {
    key: "cost",
    header: "Costo unit.",
    width: "6rem",
    align: "right",
    render: line => formatMoney(pesosOf(line.unit_cost_e4)),
  },
];

const newCost = (label: string, amount: number | null = null) => ({ key: newKey(), label, amount });

type Cost = ReturnType<typeof newCost>;

const COST_COLUMNS: LineColumn<Cost>[] = [
  { kind: "text", field: "label", header: "Concepto" },
  { kind: "money", field: "amount", header: "Monto", width: "9rem", optional: true },
];

function Simulation({ currencies }: { currencies: CurrencyRow[] }) {
  const seesCosts = useSession().can("costos.ver");
  const [currency, setCurrency] = useState("USD");
  const [rate_e6, setRate] = useState(lastRate(currencies, "USD"));
  const [incoterm, setIncoterm] = useState<SaleIncoterm>("FOB");
  const [items, setItems] = useState<Line[]>([]);
  const [costs, setCosts] = useState(() => [
    newCost("Transporte al puerto o aeropuerto", 180_000),
    newCost("Agente de aduana y documentos", 150_000),
    newCost("Gastos bancarios", 25_000),
  ]);
  const columns = useMemo(() => lineColumns(currency, seesCosts), [currency, seesCosts]);
  const foreign = currencies.map(({ code }) => code).filter(code => code !== "CLP");
  const labels = costs.map(cost => cost.label);
  const missing = missingSellerCosts(incoterm, labels);
  const addMissing = () => setCosts([...costs, ...missing.map(label => newCost(label))]);
  const sale = {
    currency_decimals: currencyDecimals(currency),
    rate_e6: rate_e6 ?? 0,
    items,
    costs_clp: costs.map(cost => cost.amount ?? 0),
  };

  const rateIn = useRates(code => lastRate(currencies, code));
  function chooseCurrency(code: string) {
    setCurrency(code);
    setRate(rateIn({ currency_code: currency, rate_e6 }, code));
  }
  return (
    <div ref={useTyped().fields} className="with-side comex-sides">
      <div className="stack">
        <Card title="Venta al exterior">
          <div className="columns">
            <SelectField
              label="Moneda de la venta"
              options={foreign.length ? foreign : ["USD"]}
              value={currency}
              onChange={chooseCurrency}
            />
            <RateField label={`Tipo de cambio (CLP por ${currency})`} value={rate_e6} onChange={setRate} />
            <SelectField
              label="Incoterm de la venta"
              options={Object.keys(SALE_INCOTERMS) as SaleIncoterm[]}
              value={incoterm}
              onChange={setIncoterm}
              hint={
                SALE_INCOTERMS[incoterm]
                  ? "Incluye en los costos el flete y seguro que pagas tú"
                  : "El flete internacional lo paga tu cliente"
              }
            />
            {missing.length > 0 && (
              <div className="box line wide">
                <span className="grow">
                  Vendiendo {incoterm} también pagas: {missing.join(", ").toLowerCase()}.
                </span>
                <Button size="sm" variant="secondary" onClick={addMissing}>
                  Agregar a los costos
                </Button>
              </div>
            )}
          </div>
        </Card>
        <Card flush title="Productos">
          <GoodsEditor columns={columns} lines={items} onChange={setItems} newLine={newLine} />
        </Card>
        <Costs costs={costs} onChange={setCosts} />
      </div>
      {seesCosts ? <Result sale={sale} currency={currency} /> : <Revenue sale={sale} currency={currency} />}
    </div>
  );
}

const Costs = ({ costs, onChange }: { costs: Cost[]; onChange(costs: Cost[]): void }) => (
  <Card
    flush
    title="Costos de exportar (en pesos)"
    actions={
      <Button size="sm" variant="secondary" icon={Plus} onClick={() => onChange([...costs, newCost("Otro costo")])}>
        Agregar
      </Button>
    }
  >
    <LineEditor
      label="Costos de exportar"
      columns={COST_COLUMNS}
      lines={costs}
      onChange={onChange}
      lineName={cost => cost.label}
    />
  </Card>
);

interface ResultProps {
  sale: Omit<ExportSale, "items"> & { items: readonly Line[] };
  currency: string;
}

const sold = ({ sale, currency }: ResultProps) => {
  const { revenue_minor, revenue_clp, costs_clp } = exportMargin(sale);
  return {
    revenue: [
      { label: "Venta", value: formatMoney(revenue_minor, currency) },
      { label: "Venta en pesos", value: formatMoney(revenue_clp) },
    ],
    costs: { label: "− Costos de exportar", value: formatMoney(costs_clp) },
  };
};

/** For a user from whom the program keeps what the goods cost: any profit would be a wrong one. */
function Revenue(props: ResultProps) {
  const { revenue, costs } = sold(props);
  return (
    <aside className="stack sticky">
      <Card title="Resultado">
        <div className="stack tight">
          <Totals items={[...revenue, costs]} />
          <p className="small muted">
            Para saber si ganas o pierdes falta el costo de los productos, y tu usuario no tiene permiso para verlo.
          </p>
        </div>
      </Card>
    </aside>
  );
}

function Result(props: ResultProps) {
  const { sale, currency } = props;
  const { revenue, costs } = sold(props);
  const { goods_cost_clp, profit_clp, margin_ppm, breakeven_revenue_clp } = exportMargin(sale);
  const uncosted = sale.items.filter(item => !item.unit_cost_e4).map(item => item.description);
  const qty_milli = sale.items[0]?.qty_milli ?? 0;
  const least = leastUnitPrice(sale);
  return (
    <aside className="stack sticky">
      <Card title="Resultado">
        <Totals
          items={[
            ...revenue,
            { label: "− Costo de la mercadería", value: formatMoney(goods_cost_clp) },
            costs,
            {
              label: "Utilidad",
              value: sale.items.length > 0 ? formatMoney(profit_clp) : "—",
              strong: true,
              tone: sale.items.length === 0 ? undefined : profit_clp < 0 ? "danger" : "success",
            },
            { label: "Margen sobre la venta", value: margin_ppm === null ? "—" : formatPpm(margin_ppm) },
          ]}
        />
        {uncosted.length > 0 && (
          <Warnings notes={[`Sin costo conocido, así que no se descuenta: ${uncosted.join(", ")}.`]} />
        )}
      </Card>
      <Card title="Punto de equilibrio">
        {breakeven_revenue_clp !== null ? (
          <div className="stack tight">
            <p>
              Necesitas vender al menos <strong>{formatMoney(breakeven_revenue_clp)}</strong> (con la misma mezcla de
              productos) para cubrir los costos de exportar.
            </p>
            {least !== null && (
              <p>
                Con {unitsText(qty_milli)}, el precio mínimo por unidad es{" "}
                <strong>{formatMoney(least, currency)}</strong>.
              </p>
            )}
          </div>
        ) : (
          <p className="muted">
            {sale.items.length > 0
              ? "El precio no cubre el costo de la mercadería: con estos precios no hay punto de equilibrio."
              : "Agrega productos para calcularlo."}
          </p>
        )}
      </Card>
    </aside>
  );
}
