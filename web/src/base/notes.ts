import type { Note, NoteSeverity } from "./api";

/** A calculation says what it lacks beside its figures. What is missing makes it incomplete; nothing is said twice. */
export function addNote(
  result: { notes: Note[]; complete: boolean },
  severity: NoteSeverity,
  text: string,
  code: number | null = null,
) {
  if (severity === "falta") result.complete = false;
  if (!result.notes.some(note => note.text === text)) result.notes.push({ code, severity, text });
}
