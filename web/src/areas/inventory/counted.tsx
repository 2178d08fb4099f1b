import { BackendError } from "../../core/backend";
import { useQuestion } from "../../ui";

interface Counted {
  /** The answer with which the stock is another one than was counted. */
  moves(stock: string): string;
  /** The same for several products. */
  allMove: string;
  /** Whether the document is voided, perhaps to be corrected. */
  voids?: boolean;
}

/** Goods that were counted after the day of a document: the user tells what is on the shelf, with it or without. */
export function useCounted({ moves, allMove, voids }: Counted) {
  const { ask, dialog } = useQuestion();
  async function run<T>(work: (countHolds: boolean | null) => Promise<T>): Promise<T> {
    try {
      return await work(null);
    } catch (error) {
      if (!(error instanceof BackendError && error.code === "contado")) throw error;
      // Of one product, its stock as it was counted and the other one.
      const [told, there, then] = error.message.split("\n");
      const text = (
        <>
          <p>{told}.</p>
          <p className="muted">
            El stock queda con lo que digas.
            {voids && " Si la anulas solo para corregirla, queda como contaste."}
          </p>
        </>
      );
      const holds = there ? `Hay ${there}, como ahora` : "Los que hay ahora";
      const further = then ? moves(then) : allMove;
      const clicked = await ask({ title: "¿Cuántos hay hoy de verdad?", action: holds, further, text });
      if (!clicked) throw new Error("Di cuántos hay hoy de verdad.");
      return work(clicked === holds);
    }
  }
  return { run, dialog };
}
