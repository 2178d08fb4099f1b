import { normalizeText } from "../base";

const FIELDS = ":is(input, select, textarea):enabled";

/** Its words alone, so that "RUT" stands in "RUT no válido" and not in "ruta". */
const wordsOf = (text: string) => ` ${normalizeText(text).match(/\w+/g)?.join(" ") ?? ""} `;

/** The one whose name stands in the message; of several the longest. */
function named<Named extends Element>(elements: Iterable<Named>, message: string) {
  const names = [...elements].map(element => {
    const name = element.getAttribute("aria-label") ?? element.textContent ?? "";
    return { element, words: wordsOf(name.replace("(opcional)", "")) };
  });
  return names
    .filter(({ words }) => words.trim() && wordsOf(message).includes(words))
    .sort((one, other) => other.words.length - one.words.length)[0]?.element;
}

function fieldInLine(table: HTMLTableElement, line: number, message: string) {
  const rows = [...table.querySelectorAll<HTMLTableRowElement>("[data-line]")];
  // Given lines bear their number, since some of the document's may be left out.
  const row = table.dataset.given ? rows.find(row => Number(row.dataset.line) === line) : rows[line - 1];
  const column = named(table.rows[0]!.cells, message);
  const cell = column && row?.cells[column.cellIndex];
  return cell?.querySelector<HTMLElement>(FIELDS) ?? row?.querySelector<HTMLElement>(FIELDS);
}

/** What a refusal speaks of: a field in the line that it names, or else the one whose label it holds. */
export function refusedField(form: Element, message: string): HTMLElement | null | undefined {
  const line = Number(/línea (\d+)/i.exec(message)?.[1]);
  for (const table of line ? form.querySelectorAll<HTMLTableElement>(".line-editor table") : []) {
    const field = fieldInLine(table, line, message);
    if (field) return field;
  }
  const label = named(
    form.querySelectorAll<HTMLElement>(`label.field-label, :is(${FIELDS}, fieldset)[aria-label]`),
    message,
  );
  if (label instanceof HTMLLabelElement) return label.control ?? label;
  return label instanceof HTMLFieldSetElement ? label.querySelector("input") : label;
}
