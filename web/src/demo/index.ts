// The demonstration: a back end that lives in the page, with an invented business. Nothing of it is stored.
import type { Right } from "../base/api";
import { COMMAND_RIGHTS } from "../base/tables";
import type { Answer, Args, Backend, Command, Handlers, Stored } from "../core/backend";
import { pickFile } from "../core/pick-file";
import type { Action } from "./operation";
import { operations } from "./operations";
import { ruleValue } from "./rules";
import { seed } from "./seed";
import { rememberState, resetState } from "./state";
import { log, me } from "./users";

/** Milliseconds until the answer, so that the screens show what they show while the program works. */
const WAITS: Record<number, string[]> = {
  0: ["app_info", "launch_company", "open_company", "export_attachment", "save_report_file"],
  30: ["global_search", "search_products"],
  40: ["search_customers", "search_suppliers"],
  50: ["list_sales"],
  90: ["bank_reconciliation", "journal", "report", "expense_insights"],
  120: [
    "dashboard",
    "product_insights",
    "customer_insights",
    "inventory_overview",
    "money_overview",
    "f29",
    "f22",
    "payroll",
  ],
  150: ["effect_sale"],
  300: ["verify_audit", "import_rcv"],
};
const waitOf = (name: Command) => Number(Object.entries(WAITS).find(([, names]) => names.includes(name))?.[0] ?? 60);

const handlers: Handlers = operations;

/**
 * One operation with its right and its audit row. It shares nothing with its caller, and a failed one has changed
 * nothing.
 */
export async function perform<Name extends Command>(name: Name, given: Args<Name>): Promise<Answer<Name>> {
  const operation: Handlers[Name] & { action?: Action<Args<Name>> } = handlers[name];
  const right = COMMAND_RIGHTS[name];
  if (right) me(right === "*" ? undefined : (right as Right));
  const args = structuredClone(given);
  const { action } = operation;
  const putBack = action && rememberState();
  try {
    const answer = await operation(args);
    const { uid, period, reason } = Object(args);
    const about = Object(answer).number ?? uid ?? Object(answer).uid ?? period;
    if (action) log(typeof action === "string" ? action : action(args), about, reason);
    return structuredClone(answer);
  } catch (error) {
    if (putBack) putBack();
    throw error;
  }
}

/** `preferences` are what the window had so far; what is changed from now on lasts as long as the page. */
export function openDemo(preferences: Stored = {}): Backend {
  resetState();
  seed();
  return {
    kind: "demo",
    async call(name, args) {
      const answer = await perform(name, args);
      await new Promise(waited => setTimeout(waited, waitOf(name)));
      return answer;
    },
    async choosePlace(question) {
      if (question.to !== "open") return { name: "name" in question ? question.name : "" }; // a download asks by itself
      const accept = question.filters?.flatMap(filter => filter.extensions.map(extension => `.${extension}`));
      const file = await pickFile(accept?.join() ?? "");
      return file && { name: file.name, file };
    },
    pickFile,
    print: async () => window.print(),
    copy: text => navigator.clipboard.writeText(text),
    stored: async () => ({ ...preferences }),
    store: async change => ({ ...Object.assign(preferences, change) }),
    ruleValue,
  };
}
