import { counted, formatDays, formatInt, formatMoney, formatMoneyShort, joined, neither, viewLabel } from "../../base";
import type { HomeDashboard, Right } from "../../base/api";
import type { Path } from "../../core/paths";
import { usePrefs } from "../../core/prefs";
import { navigate } from "../../core/router";
import { useSession } from "../../core/session";
import { StatTile } from "../../ui";
import { allOwed, laterText } from "../money/amounts";
import { costOf, NO_COST_KNOWN, withoutUncosted } from "../sales/texts";
import { changeText, percentText } from "./cells";

/** A click leads to the figure's cause, for whoever may see that. */
function useLeads() {
  const { can } = useSession();
  return (path: Path, right: Right) => (can(right) ? () => navigate(path) : undefined);
}

export function TodayTiles({ home }: { home: HomeDashboard }) {
  const { can } = useSession();
  const to = useLeads();
  const sales = can("ventas.ver");
  return (
    <div className="tiles">
      {sales && (
        <StatTile
          label="Ventas"
          value={formatMoney(home.today_sales_minor)}
          hint={counted(home.today_sales_count, "venta", "ventas")}
          onClick={to("/ventas", "ventas.ver")}
        />
      )}
      {sales && can("costos.ver") && (
        <StatTile
          label="Utilidad"
          value={formatMoney(home.today_profit_minor)}
          tone={home.today_profit_minor < 0 ? "danger" : undefined}
          hint={
            home.today_uncosted_sales > 0
              ? `A lo más, sin ${costOf(home.today_uncosted_sales)}`
              : "Estimada: venta neta − costo de lo vendido"
          }
          onClick={to("/analisis?r=ventas_periodo&grupo=dia", "reportes.ver")}
        />
      )}
      {sales && (
        <StatTile
          label="Clientes"
          value={formatInt(home.today_customers)}
          hint={counted(home.today_customers, "cliente compró hoy", "clientes compraron hoy")}
          onClick={to("/clientes", "clientes.ver")}
        />
      )}
      {can("dinero.ver") && (
        <StatTile
          label="Disponible"
          value={formatMoney(home.cash_minor)}
          tone={home.cash_minor < 0 ? "danger" : undefined}
          hint={joined(" · ", "Dinero en caja y bancos", laterText(home.later_minor))}
          onClick={to("/dinero", "dinero.ver")}
        />
      )}
    </div>
  );
}

const ofHundred = (ppm: number) => formatMoney(Math.round(ppm / 10_000));

export function MonthTiles({ home }: { home: HomeDashboard }) {
  const { can } = useSession();
  const { view } = usePrefs().prefs;
  const to = useLeads();
  const [sales, money, seesPayroll] = [can("ventas.ver"), can("dinero.ver"), can("remuneraciones.ver")];
  const { month_profit_minor: profit, month_margin_ppm: margin, month_uncosted_sales: uncosted } = home;
  const overdue = home.receivable_overdue_minor;
  return (
    <div className="tiles">
      {sales && (
        <StatTile
          label="Ventas"
          value={formatMoney(home.month_sales_minor)}
          {...againstLastMonth(home)}
          onClick={to("/analisis?r=ventas_periodo", "reportes.ver")}
        />
      )}
      {can("compras.ver") && (
        <StatTile
          label="Compras"
          value={formatMoney(home.month_purchases_minor)}
          hint="Sin el IVA de facturas ni importaciones"
          onClick={to("/compras?tab=documentos", "compras.ver")}
        />
      )}
      {money && (
        <StatTile
          label="Gastos"
          value={formatMoney(home.month_expenses_minor)}
          hint="Sin el IVA que recuperas"
          onClick={to("/gastos", "dinero.ver")}
        />
      )}
      {sales && can("costos.ver") && (
        <StatTile
          label="Utilidad"
          value={formatMoney(profit)}
          tone={profit < 0 ? "danger" : seesPayroll && home.payslips_to_emit === 0 ? "success" : undefined}
          hint={profitHint(home, seesPayroll)}
          onClick={to("/analisis?r=utilidad", "reportes.ver")}
        />
      )}
      {(margin !== null || uncosted > 0) && (
        <StatTile
          label="Margen"
          value={percentText(margin)}
          tone={margin !== null && margin < 0 ? "danger" : undefined}
          hint={
            margin === null ? (
              NO_COST_KNOWN
            ) : (
              <>
                De cada $100 vendidos, sin IVA, te quedan <span className="nowrap">{ofHundred(margin)}</span>{" "}
                {joined(", ", "antes de gastos", withoutUncosted(uncosted))}
              </>
            )
          }
          onClick={to("/analisis?tab=productos", "reportes.ver")}
        />
      )}
      {money && (
        <StatTile
          label="Te deben"
          value={formatMoney(home.receivable_minor)}
          tone={overdue > 0 ? "warning" : undefined}
          hint={overdue > 0 ? `${formatMoney(overdue)} ${viewLabel("vencido", view).toLowerCase()}` : "Todo al día"}
          onClick={to("/dinero?tab=por_cobrar", "dinero.ver")}
        />
      )}
      {money && (
        <StatTile
          label="Debes"
          value={formatMoney(home.payable_minor)}
          hint="A proveedores y en gastos"
          {...allOwed(home)}
          onClick={to("/dinero?tab=por_pagar", "dinero.ver")}
        />
      )}
      {home.tax_estimate_minor !== null && (
        <StatTile
          label="IVA estimado"
          value={formatMoney(home.tax_estimate_minor)}
          hint={
            home.tax_estimate_minor < 0
              ? "A tu favor este mes. Solo referencia: ORVANE no declara impuestos"
              : "Solo de este mes, sin restar tu remanente: eso lo hace el F29"
          }
          onClick={to("/contabilidad", "contabilidad.ver")}
        />
      )}
    </div>
  );
}

/** What the figure leaves out this month, or else how it comes about. */
function profitHint(home: HomeDashboard, seesPayroll: boolean) {
  const { payslips_to_emit, month_stock_losses_minor: lost, month_uncosted_sales } = home;
  const without = neither(
    !seesPayroll && "remuneraciones",
    payslips_to_emit > 0 && `${counted(payslips_to_emit, "liquidación", "liquidaciones")} por emitir`,
    lost > 0 && `${formatMoney(lost)} de mermas`,
    month_uncosted_sales > 0 && costOf(month_uncosted_sales),
  );
  if (!without) return "Ventas netas − costo − materiales − gastos − remuneraciones";
  return `${month_uncosted_sales > 0 ? "A lo más" : "Estimada"}, sin restar ${without}`;
}

function againstLastMonth({ month_sales_minor: now, month_prev_same_minor: before }: HomeDashboard) {
  if (before <= 0) return { hint: `Con IVA · ${formatDays(new Date().getDate())} del mes` };
  const growth = Math.round(((now - before) * 1_000_000) / before);
  return {
    tone: growth >= 0 ? ("success" as const) : ("warning" as const),
    hint: `Con IVA · ${changeText(growth)} vs. el mes anterior a esta fecha (${formatMoneyShort(before)})`,
  };
}
