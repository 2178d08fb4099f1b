import { BackendError } from "../../core/backend";
import { useQuestion } from "../../ui";

interface Counted {
  /** Of the goods that the document moves. */
  question: string;
  /** The answer with which the stock stays as it was counted. */
  holds: string;
  moves: string;
  hint: string;
}

/** Goods that were counted after the day of a document may have been counted with what it changes, or without it. */
export function useCounted({ question, holds, moves, hint }: Counted) {
  const { ask, dialog } = useQuestion();
  async function run<T>(work: (countHolds: boolean | null) => Promise<T>): Promise<T> {
    try {
      return await work(null);
    } catch (error) {
      if (!(error instanceof BackendError && error.code === "contado")) throw error;
      const text = (
        <>
          <p>{error.message}</p>
          <p>
            <strong>{question}</strong>
          </p>
          <p className="muted">{hint}</p>
        </>
      );
      const clicked = await ask({ title: "Ya contaste esto", action: holds, further: moves, text });
      if (!clicked) throw new Error("Di si ya estaba en tu inventario.");
      return work(clicked === holds);
    }
  }
  return { run, dialog };
}
