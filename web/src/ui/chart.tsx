import { ChartColumn, Table2 } from "lucide-react";
import { type ReactNode, useState } from "react";
import { formatMoney, formatMoneyShort, formatPpm, joined, mulDiv, sumOf } from "../base";
import { classes, IconButton } from "./controls";
import { type Columns, Table } from "./tables";

/** The first of 1, 2, 2.5, 5 and 10 times a power of ten that reaches a value; 1 for nothing. */
export function niceCeiling(value: number): number {
  if (value <= 0) return 1;
  const power = 10 ** Math.floor(Math.log10(value));
  return [1, 2, 2.5, 5, 10].find(step => step * power >= value)! * power;
}

interface ChartSeries<Row> {
  label: string;
  value(row: Row): number;
}

interface BarChartProps<Row> {
  /** Says what is shown. */
  title: string;
  tableTitle?: string;
  rows: readonly Row[];
  rowLabel(row: Row): string;
  /** In the tooltip, when the label under the bars is a short form. */
  rowTitle?(row: Row): string;
  /** What a screen reader says of a row, in place of its title and values. */
  spoken?(row: Row): string;
  /** What a red bar means. */
  negative?: string;
  /** What a row is: "Mes". */
  rowHeader: string;
  /** One or two. */
  series: readonly ChartSeries<Row>[];
  format?(value: number): string;
  axis?(value: number): string;
  /** In the tooltip, in place of each series' value. */
  tip?(row: Row): ReactNode;
  /** The table's columns, when it tells more than the bars. */
  columns?: Columns<Row>;
  height?: number;
  /** Writes its value above the last bar. */
  markLast?: boolean;
}

/** Amounts over time, one group of bars a row, with the same figures as a table a click away. */
export function BarChart<Row>(props: BarChartProps<Row>) {
  const { title, rows, rowLabel, rowHeader, series, negative, format = formatMoney, columns, height = 220 } = props;
  const [asTable, setAsTable] = useState(false);
  const figures: Columns<Row> = columns ?? [
    { key: "row", header: rowHeader, render: rowLabel },
    ...series.map(({ label, value }) => ({
      key: label,
      header: label,
      align: "right" as const,
      render: (row: Row) => <span className={classes(value(row) < 0 && "text-danger")}>{format(value(row))}</span>,
    })),
  ];
  return (
    <figure className="chart" aria-label={(asTable && props.tableTitle) || title}>
      <figcaption>
        {!asTable &&
          series.map((each, index) => (
            <span key={each.label} className={`legend series-${index + 1}`}>
              {each.label}
            </span>
          ))}
        {!asTable && negative && rows.some(row => series.some(each => each.value(row) < 0)) && (
          <span className="legend negative">{negative}</span>
        )}
        <IconButton
          icon={asTable ? ChartColumn : Table2}
          iconSize={16}
          label={asTable ? "Ver como gráfico" : "Ver como tabla"}
          onClick={() => setAsTable(!asTable)}
        />
      </figcaption>
      {asTable ? <Table columns={figures} rows={rows} /> : <Bars {...props} format={format} height={height} />}
    </figure>
  );
}

function Bars<Row>({
  rows,
  rowLabel,
  rowTitle = rowLabel,
  spoken,
  series,
  format,
  axis = formatMoneyShort,
  tip,
  height,
  markLast,
}: BarChartProps<Row> & { format(value: number): string }) {
  const values = rows.flatMap(row => series.map(each => each.value(row)));
  const [highest, lowest] = [Math.max(0, ...values), Math.min(0, ...values)];
  const step = Math.ceil(niceCeiling((highest - lowest) / 4));
  const [first, last] = [Math.floor(lowest / step), Math.max(1, Math.ceil(highest / step))];
  const lines = Array.from({ length: last - first + 1 }, (_, index) => (first + index) * step);
  const share = (value: number) => `${(100 * value) / ((last - first) * step)}%`;
  const labelled = Math.ceil(rows.length / 12); // every label, or every second, third…

  return (
    <div className="chart-area" style={{ height }}>
      <div className="chart-lines">
        {lines.map(line => (
          <div key={line} className={classes(line === 0 && "zero")} style={{ bottom: share(line - first * step) }}>
            {(line === 0 || highest > lowest) && <small>{axis(line)}</small>}
          </div>
        ))}
      </div>
      <div className="chart-slots">
        {rows.map((row, index) => {
          const name = rowLabel(row);
          const figures = series.map(({ label, value }) => ({ label, value: value(row) }));
          const said = figures.map(({ label, value }) => joined(" ", series.length > 1 && label, format(value)));
          return (
            <div
              key={index}
              className={classes(
                "chart-slot",
                index < rows.length * 0.3 && "left",
                index > rows.length * 0.7 && "right",
              )}
              tabIndex={0}
              role="img"
              aria-label={spoken?.(row) ?? `${rowTitle(row)}: ${said.join(", ")}`}
            >
              <div className="chart-bars">
                {figures.map(({ label, value }, position) => (
                  <span
                    key={label}
                    className={classes(`series-${position + 1}`, value < 0 && "negative", value === 0 && "nothing")}
                    style={{ height: share(Math.abs(value)), bottom: share(Math.min(0, value) - first * step) }}
                    data-mark={markLast && index === rows.length - 1 && value > 0 ? axis(value) : undefined}
                  />
                ))}
              </div>
              {index % labelled === 0 && (
                <small style={{ maxWidth: `${labelled * 96}%` }} className="truncate">
                  {name}
                </small>
              )}
              <div className="chart-tip">
                <strong>{rowTitle(row)}</strong>
                {tip
                  ? tip(row)
                  : figures.map(({ label, value }, position) => (
                      <div key={label}>
                        {series.length > 1 && <span className={`legend series-${position + 1}`}>{label}</span>}
                        <span className="push">{format(value)}</span>
                      </div>
                    ))}
              </div>
            </div>
          );
        })}
      </div>
    </div>
  );
}

interface SharesProps {
  items: readonly { name: string; amount: number }[];
  format?(amount: number): string;
}

/** Names with their parts of a whole. */
export function Shares({ items, format = formatMoney }: SharesProps) {
  const total = sumOf(items, ({ amount }) => Math.max(0, amount));
  return items.map(({ name, amount }, place) => (
    <div key={place} className="metered">
      <span>{name}</span>
      <span className={classes(amount < 0 && "text-danger")}>
        {joined(" · ", format(amount), amount > 0 && formatPpm(mulDiv(amount, 1_000_000, total), 0))}
      </span>
      <Meter label={name} value={amount} max={total} />
    </div>
  ));
}

/** How much of a whole is reached. */
export function Meter({
  value,
  max,
  label,
  tone,
}: {
  value: number;
  max: number;
  label: string;
  tone?: "success" | "warning" | "danger";
}) {
  const share = max > 0 ? Math.min(1, Math.max(0, value / max)) : 0;
  return (
    <div
      className={classes("meter", tone)}
      role="meter"
      aria-label={label}
      aria-valuenow={Math.round(share * 100)}
      aria-valuemin={0}
      aria-valuemax={100}
    >
      <div style={{ width: `${share * 100}%` }} />
    </div>
  );
}
