// What the demonstration holds, all in memory. Every file declares its own part of it.
import { todayIso } from "../base";

const parts: { data: object; fresh(): object }[] = [];

/** A part of the state: plain data, so that it can be copied and put back. */
export function part<Data extends object>(fresh: () => Data): Data {
  const data = fresh();
  parts.push({ data, fresh });
  return data;
}

export function resetState() {
  for (const { data, fresh } of parts) Object.assign(data, fresh());
}

/** Answers the function that puts everything back as it is now. */
export function rememberState() {
  const copies = structuredClone(parts.map(({ data }) => data));
  return () => parts.forEach(({ data }, place) => void Object.assign(data, copies[place]));
}

/** Today is the day on which the demonstration was opened. */
export const clock = part(() => ({ today: todayIso(), moment: null as string | null }));

export const now = () => clock.moment ?? `${new Date().toISOString().slice(0, 19)}Z`;

/** Does something as if on an earlier day: the invented business gets its history through the operations themselves. */
export function on<T>(date: string, work: () => T): T {
  const before = { ...clock };
  Object.assign(clock, { today: date, moment: date < before.today ? `${date}T18:00:00Z` : null });
  try {
    return work();
  } finally {
    Object.assign(clock, before);
  }
}

let lastUid = 0;
export const newUid = (prefix: string) =>
  `${prefix}-${(++lastUid).toString(36)}-${Math.random().toString(36).slice(2, 7).padEnd(5, "0")}`;

export const numbering = part(() => ({
  last: {} as Record<string, number>,
  formats: Object.entries({
    COT: "Cotización",
    VEN: "Venta",
    FV: "Factura interna",
    PAG: "Comprobante de pago",
    OC: "Orden de compra",
    ENV: "Envío",
  }).map(([doc_type, name]) => ({ doc_type, name, prefix: doc_type, width: 6 })),
}));

export function nextNumber(type: string) {
  const { prefix, width } = numbering.formats.find(one => one.doc_type === type) ?? { prefix: type, width: 6 };
  numbering.last[type] = (numbering.last[type] ?? 0) + 1;
  return `${prefix}-${String(numbering.last[type]).padStart(width, "0")}`;
}
