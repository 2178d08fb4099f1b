import { normalizeText } from "../../base";
import { EXPENSE_KEYWORDS } from "../../base/tables";

/** The name of the category that a charge was probably spent on. Keywords begin a word. */
export function classifyStatementLine(text: string) {
  const words = ` ${normalizeText(text).replace(/[^a-z0-9]+/g, " ")} `;
  return EXPENSE_KEYWORDS.find(({ keywords }) => keywords.some(keyword => words.includes(` ${keyword}`)))?.category;
}
