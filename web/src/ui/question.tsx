import { type ReactNode, useState } from "react";
import { flushSync } from "react-dom";
import { BackendError } from "../core/backend";
import { FormDialog } from "./forms";

interface Question {
  title: string;
  action: string;
  /** Another way to go on, beside the main one. */
  further?: string;
  /** The main way has the focus: whoever answers without reading loses nothing. */
  proposed?: boolean;
  text: ReactNode;
}

interface Confirmation extends Pick<Question, "title" | "action"> {
  /** Beside what the back end says. */
  hint: string;
  /** What is to be mended when the user does not confirm. */
  declined: string;
}

/** For what the back end may want to have confirmed first: `work` is told whether the user has. */
export function useConfirmation({ hint, declined, ...question }: Confirmation) {
  const { ask, dialog } = useQuestion();
  async function run<T>(work: (confirmed: boolean) => Promise<T>, confirmed = false): Promise<T> {
    try {
      return await work(confirmed);
    } catch (error) {
      if (!(error instanceof BackendError && error.code === "por_confirmar")) throw error;
      const text = (
        <>
          <p>{error.message}</p>
          <p className="muted">{hint}</p>
        </>
      );
      if (!(await ask({ ...question, text }))) throw new Error(declined);
      return run(work, true);
    }
  }
  return { run, dialog };
}

/** A question in the middle of saving: answers what was clicked, and null when the user closes it. */
export function useQuestion() {
  const [question, setQuestion] = useState<(Question & { answer(clicked: string | null): void }) | null>(null);

  async function ask(asked: Question) {
    const clicked = await new Promise<string | null>(answer => setQuestion({ ...asked, answer }));
    flushSync(() => setQuestion(null)); // while it is open, nothing behind it takes the focus
    return clicked;
  }

  const dialog = question && (
    <FormDialog
      size={question.further === undefined ? "sm" : "md"}
      proposed={question.proposed}
      title={question.title}
      action={question.action}
      onSave={async () => question.answer(question.action)}
      further={
        question.further === undefined
          ? undefined
          : { action: question.further, onSave: async () => question.answer(question.further!) }
      }
      onClose={() => question.answer(null)}
    >
      {question.text}
    </FormDialog>
  );
  return { ask, dialog };
}
