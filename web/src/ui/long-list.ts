import { useReducer, useRef, useState } from "react";
import type { Stretch } from "../base/api";
import { errorText } from "../core/backend";
import { useLoad } from "./hooks";
import type { Rows } from "./tables";

/** Some rows of a list, and how many it has. */
export interface Part<Row> {
  rows: readonly Row[];
  count: number;
}

/** What a list's command and the one that sums answer, asked at the same moment. */
export async function withSums<Row, Sums extends { count: number }>(
  rows: Promise<readonly Row[]>,
  sums: Promise<Sums>,
) {
  const answers = await Promise.all([rows, sums]);
  return { ...answers[1], rows: answers[0] };
}

export const withCount = <Row>(rows: Promise<readonly Row[]>, count: Promise<number>): Promise<Part<Row>> =>
  withSums(
    rows,
    count.then(count => ({ count })),
  );

const STRETCH = 100;
const AHEAD = 50;

/**
 * A list that grows with the years: the program finds and orders its rows, and only those around the ones in view are
 * fetched. `read` may answer sums beside them, which are then in `answer`. `deps` are the filters and the order that it
 * asks with; another one begins at the top.
 */
export function useLongList<Answer extends Part<unknown>>(
  read: (text: string, stretch: Stretch) => Promise<Answer>,
  deps: (string | number | boolean | null | undefined)[] = [],
) {
  type Row = Answer["rows"][number];
  const [text, setText] = useState("");
  const [, redraw] = useReducer((turn: number) => turn + 1, 0);
  const question = JSON.stringify([text, deps]);
  const drawn = useRef({ question: "", text, first: 0, last: 0 });

  const { data, error, loading, reload } = useLoad(
    async () => {
      const { first, last } = drawn.current.question === question ? drawn.current : { first: 0, last: 0 };
      const from = startOf(first);
      const answer = await read(text, { from, count: startOf(last) + STRETCH - from });
      const here = new Map<number, Row | undefined>(answer.rows.map((row, index) => [from + index, row]));
      return { question, text, read, answer, here, asking: false, error: null as string | null };
    },
    [question],
    text === drawn.current.text ? 0 : 100,
  );

  // What is asked here belongs to `data`: when a newer answer has taken its place, nobody sees a late one.
  async function show(first: number, last: number) {
    const { question, text, read, answer, here, asking } = data!;
    drawn.current = { question, text, first, last };
    const inView = Array.from({ length: last - first }, (_, index) => first + index);
    const around = [Math.min(last + AHEAD, answer.count - 1), Math.max(first - AHEAD, 0)];
    const missing = [...inView, ...around].find(index => !here.has(index));
    if (asking || missing === undefined || answer.count === 0) return;
    data!.asking = true;
    const from = startOf(missing);
    try {
      const next = await read(text, { from, count: STRETCH });
      if (next.count !== answer.count) return reload(); // another window has changed the list
      for (let index = 0; index < STRETCH; index++) here.set(from + index, next.rows[index]);
    } catch (problem) {
      data!.error = errorText(problem);
    }
    data!.asking = false;
    redraw();
  }

  const rows: Rows<Row> | undefined = data && { length: data.answer.count, at: index => data.here.get(index), show };
  const { answer, question: answered, text: searched } = data ?? {};
  return {
    text,
    setText,
    searched,
    rows,
    answer,
    question: answered,
    error: error ?? data?.error ?? null,
    loading,
    reload,
  };
}

const startOf = (index: number) => index - (index % STRETCH);

/** The record that the address opens. It need not be among the rows that are here. */
export function useOpened<Item extends { uid: string }>(
  uid: string | undefined,
  read: (uid: string) => Promise<Item>,
): { item: Item | undefined; reload(): void } {
  const { data, reload } = useLoad(async () => (uid ? read(uid) : undefined), [uid]);
  return { item: data?.uid === uid ? data : undefined, reload };
}
