import { BookOpen, ChevronRight } from "lucide-react";
import { currentMonth, formatMoney, monthName } from "../../base";
import { call } from "../../core/backend";
import { navigate } from "../../core/router";
import { Card, Loaded, Notice, Row, StatTile, TwoLines, useLoad } from "../../ui";

const BOOKS = [
  ["libro_diario", "Libro diario", "Cada asiento con su debe y haber, día a día."],
  ["libro_mayor", "Libro mayor", "Los movimientos de cada cuenta con su saldo."],
  ["balance_comprobacion", "Balance de comprobación (8 columnas)", "Sumas y saldos, inventario y resultados."],
  ["estado_resultados", "Estado de resultados", "Ventas, costo, margen, gastos y utilidad."],
  ["balance_general", "Balance general", "Activo, pasivo y patrimonio a una fecha."],
] as const;
type Book = (typeof BOOKS)[number][0];

const open = (book: Book) => () => navigate(`/analisis?r=${book}`);

async function readFigures() {
  const read = async (id: Book) => {
    const { kpis, notes } = await call("report", { params: { id } });
    return { values: kpis.map(kpi => kpi.value), notes };
  };
  const [statement, balance] = await Promise.all([read("estado_resultados"), read("balance_general")]);
  const [sales = 0, margin = 0, result = 0] = statement.values;
  const [assets = 0, , , difference = 0] = balance.values;
  const [, ...missing] = statement.notes; // the first tells how it is made
  return { sales, margin, result, assets, difference, missing };
}

export function Summary() {
  const figures = useLoad(readFigures, []);
  return (
    <>
      <Loaded from={figures}>
        {({ sales, margin, result, assets, difference, missing }) => (
          <>
            <div className="tiles">
              <StatTile
                label={`Ventas de ${monthName(currentMonth())}`}
                value={formatMoney(sales)}
                hint="Ventas netas contabilizadas"
                onClick={open("estado_resultados")}
              />
              <StatTile
                label="Margen bruto del mes"
                value={formatMoney(margin)}
                hint="Ventas − costo de lo vendido y mermas"
                onClick={open("estado_resultados")}
              />
              <StatTile
                label="Resultado del mes"
                value={formatMoney(result)}
                tone={result < 0 ? "danger" : undefined}
                hint="Antes de impuesto a la renta"
                onClick={open("estado_resultados")}
              />
              <StatTile
                label="Lo que tienes (activo)"
                value={formatMoney(assets)}
                tone={difference === 0 ? undefined : "danger"}
                hint={difference === 0 ? "El balance cuadra" : `Diferencia ${formatMoney(difference)}`}
                onClick={open("balance_general")}
              />
            </div>
            {missing.length > 0 && (
              <Notice tone="warning">El resultado del mes todavía no está completo. {missing.join(" ")}</Notice>
            )}
          </>
        )}
      </Loaded>
      <Card
        flush
        title="Libros contables"
        subtitle="Ábrelos con el período que necesites y expórtalos a Excel para tu contador."
      >
        {BOOKS.map(([id, title, text]) => (
          <Row key={id} onClick={open(id)}>
            <BookOpen size={18} className="text-accent" aria-hidden />
            <TwoLines main={title} sub={text} />
            <ChevronRight size={16} className="push faint" aria-hidden />
          </Row>
        ))}
      </Card>
      <Notice title="¿Cómo se arma?">
        Cada documento genera su asiento: una venta carga «Clientes» y abona «Ventas» e «IVA débito», con su costo; un
        cobro mueve de «Clientes» a «Caja» o «Bancos»; una compra carga «Mercaderías» e «IVA crédito» contra
        «Proveedores»; un gasto carga su cuenta de gasto contra «Acreedores». Mientras un mes está abierto se recalcula
        solo; al cerrarlo queda fijo. Lo que traspasas a «Retiros del dueño», «Sueldos e impuestos» o «Proveedores del
        exterior» sigue en «Bancos» hasta que lo pases a su cuenta en «Asientos».
      </Notice>
    </>
  );
}
