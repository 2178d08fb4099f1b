// For tests: one script of calls runs through the demonstration, emptied, and through the program itself.
import { execFileSync, spawn } from "node:child_process";
import { createInterface } from "node:readline";
import { expect, onTestFinished } from "vitest";
import type { Backend } from "../core/backend";
import { perform } from ".";
import { business } from "./business";
import { clock, resetState } from "./state";
import { stock } from "./stock";

export const TODAY = "2026-03-14";
export type Call = Backend["call"];
/** What it asks of `unseen` is done on both sides and not compared. */
type Script = (call: Call, unseen: Call) => Promise<unknown>;

async function openProgram(): Promise<Call> {
  const folder = execFileSync("mktemp", ["-d"], { encoding: "utf8" }).trim();
  const { stdin, stdout } = spawn("../build/calls", [folder]);
  const replies = createInterface({ input: stdout })[Symbol.asyncIterator]();
  onTestFinished(async () => {
    stdin.end();
    await replies.next();
    execFileSync("rm", ["-rf", folder], { encoding: "utf8" });
  });
  async function ask(line: object) {
    stdin.write(`${JSON.stringify(line)}\n`);
    const reply = JSON.parse((await replies.next()).value);
    if ("ok" in reply) return reply.ok;
    throw new Error(JSON.stringify(reply.refused));
  }
  const call: Call = (name, args) => ask({ call: name, args });
  await ask({ clock: `${TODAY}T15:00:00Z` });
  const { company } = await call("create_company", { name: "Prueba", profile: "empresa" });
  await call("open_company", { uid: company.uid });
  await call("update_business", {
    patch: { rut: business.profile.rut, tax_enabled: true, tax_rate_user_ppm: 190_000, documentation_reminder: true },
  });
  return call;
}

function openEmptyDemo() {
  resetState();
  Object.assign(clock, { today: TODAY, moment: `${TODAY}T15:00:00Z` });
  stock.warehouses.pop();
  return perform;
}

/** What each side has of its own: identities, moments, and the wording of histories and explanations. */
const OWN = /^(id|at|key|links?|href|timeline|label|detail|explanation|created_by|closed_by)$|uids?$|_at$/;
/** These are worded alike, their labels too. */
const WORDED = /^(report|dashboard|alerts|(product|customer)_insights)$/;
const isOwn = (command: string, key: string) =>
  OWN.test(key) && !(WORDED.test(command) && ["label", "detail", "explanation"].includes(key));

async function answersOf(call: Call, script: Script) {
  const answers: [string, unknown][] = [];
  await script(async (name, args) => {
    const answer = await call(name, args).catch(error => {
      answers.push([name, "refused"]);
      throw error;
    });
    answers.push([name, JSON.parse(JSON.stringify(answer, (key, value) => (isOwn(name, key) ? undefined : value)))]);
    return answer;
  }, call);
  return answers;
}

/** Every answer must be equal, and what one refuses the other refuses too. */
export async function expectAlike(script: Script) {
  const wanted = await answersOf(await openProgram(), script);
  const answers = await answersOf(openEmptyDemo(), script);
  for (const [step, answer] of answers.entries())
    expect.soft(answer, `${answer[0]}, call ${step + 1}`).toEqual(wanted[step]);
  expect(answers.length).toBe(wanted.length);
}
