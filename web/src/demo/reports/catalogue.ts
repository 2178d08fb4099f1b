import { daysBetween } from "../../base";
import type { Right } from "../../base/api";
import { REPORTS } from "../../base/tables";
import { download, found, fromBase64, type Operations, refuse } from "../operation";
import { clock } from "../state";
import { can, log, me } from "../users";
import { bookReports } from "./books";
import { moneyReports } from "./money";
import { salesReports } from "./sales";
import { spendingReports } from "./spending";
import { Table } from "./table";

const BUILDERS = { ...salesReports, ...spendingReports, ...moneyReports, ...bookReports };
const COST_COLUMNS = ["costo", "margen", "margen_pct", "ganancia_costo_pct", "unitario"];
const LONGEST_PERIOD_DAYS = 3660;
const WORKBOOK = "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet";

function checkPeriod({ from, to }: { from: string; to: string }) {
  if (![from, to].every(date => new Date(date).toJSON()?.slice(0, 10) === date))
    refuse("Revisa las fechas del período.");
  if (to < from) refuse("La fecha «desde» es posterior a «hasta».");
  if (daysBetween(from, to) > LONGEST_PERIOD_DAYS) refuse("Elige un período de hasta 10 años.");
}

export const reportOperations = {
  report_catalog: () =>
    REPORTS.map(({ permissions, ...report }) => ({ ...report, available: (permissions as Right[]).every(can) })),
  report({ params: { id, from, to, group, shown } }) {
    const { title, description, uses_period, permissions } = found(
      REPORTS.find(report => report.id === id),
      "ese reporte",
    );
    for (const right of permissions) me(right as Right);
    const request = { from: from ?? `${clock.today.slice(0, 7)}-01`, to: to ?? clock.today, group };
    checkPeriod(request);
    const table = new Table();
    BUILDERS[id]!(table, request);
    if (!can("costos.ver")) for (const key of COST_COLUMNS) table.drop(key);
    const rows_left_out = table.rows.splice(shown ?? Infinity).length;
    table.links.length = table.rows.length;
    return { id, title, description, uses_period, from: request.from, to: request.to, ...table, rows_left_out };
  },
  async save_report_file({ reportId, path: { name }, bytes }) {
    await download(fromBase64(bytes), name.endsWith(".csv") ? "text/csv;charset=utf-8" : WORKBOOK, name);
    log("reporte.exportar", reportId);
    return null;
  },
} satisfies Operations;
