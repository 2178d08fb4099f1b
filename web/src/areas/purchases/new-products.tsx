import { useRef, useState } from "react";
import { normalizeText } from "../../base";
import { useSession } from "../../core/session";
import { Checkbox, useQuestion } from "../../ui";
import type { Line } from "./lines";

/** Stands on many invoices and is no goods. */
const isService = ({ description }: Line) =>
  /^(flete|despacho|envio|transporte|servicio)s?\b/.test(normalizeText(description));

/** What has no product enters no stock, which is right for what is used up at once. */
export function useNewProducts() {
  const creates = useSession().can("productos.editar");
  const { ask, dialog } = useQuestion();
  const answered = useRef({ names: "", created: [] as number[] });

  /** Asks once which lines are goods, and answers these lines with their products to be created. */
  async function complete(lines: readonly Line[]) {
    const missed = lines.filter(line => !line.product_uid && !isService(line));
    const names = missed.map(line => line.description).join("\n");
    if (names && names !== answered.current.names) {
      let goods = missed.map(line => line.key);
      const clicked = await ask({
        title: creates ? "¿Guardas esto para vender o usar después?" : "¿Guardar sin stock?",
        action: creates ? KEPT : "Guardar sin stock",
        further: creates ? "No, se usa de inmediato" : undefined,
        text: creates ? (
          <Missed lines={missed} onChange={keys => (goods = keys)} />
        ) : (
          <p>
            No entrarán a bodega, porque no tienen producto: <strong>{names.replaceAll("\n", ", ")}</strong>.
          </p>
        ),
      });
      const first = missed[0]!;
      if (!clicked)
        throw new Error(`Falta el producto de la línea ${lines.indexOf(first) + 1} (${first.description}).`);
      answered.current = { names, created: clicked === KEPT ? goods : [] };
    }
    const { created } = answered.current;
    return names ? lines.map(line => ({ ...line, creates_product: created.includes(line.key) })) : lines;
  }
  return { complete, dialog };
}

const KEPT = "Sí, entra a bodega";

function Missed({ lines, onChange }: { lines: readonly Line[]; onChange(keys: number[]): void }) {
  const [goods, setGoods] = useState(() => lines.map(line => line.key));
  return (
    <>
      <p>
        Lo que guardas entra a bodega como producto nuevo, y es un costo recién cuando sale de ahí. Lo que se usa de
        inmediato, como los materiales de una obra o un servicio, es un costo de este mes
        {lines.length > 1 ? ": desmárcalo." : "."}
      </p>
      {lines.length === 1 && <strong>{lines[0]!.description}</strong>}
      {lines.length > 1 &&
        lines.map(line => (
          <Checkbox
            key={line.key}
            label={line.description}
            value={goods.includes(line.key)}
            onChange={() => {
              const next = goods.includes(line.key) ? goods.filter(key => key !== line.key) : [...goods, line.key];
              setGoods(next);
              onChange(next);
            }}
          />
        ))}
    </>
  );
}
