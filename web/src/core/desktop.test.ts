// @vitest-environment jsdom

import { expect, test, vi } from "vitest";

test("what the program answered ahead holds only until anything else is asked", async () => {
  const given = ["app_info", "session_info", "dashboard"].map(call => [
    JSON.stringify({ call, args: {} }),
    { ok: "ahead" },
  ]);
  const postMessage = (question: string) =>
    Promise.reject(new Error(JSON.stringify({ ok: question === "ahead" ? given : "afresh" })));
  window.webkit = { messageHandlers: { orvane: { postMessage } } };
  const { desktop } = await import("./desktop");

  const answers = [];
  for (const call of ["app_info", "session_info", "logout", "dashboard"] as const)
    answers.push(await desktop.call(call, {}));
  expect(answers).toEqual(["ahead", "ahead", "afresh", "afresh"]);
});

test("a change names how new the record was that it replaces", async () => {
  const asked: { call: string; shown?: number }[] = [];
  const answers: Record<string, unknown> = {
    ahead: { ok: [] },
    list_users: { ok: [{ uid: "ana" }], entry: 7 },
    roles: { ok: { roles: [{ code: "ventas" }], permissions: [] }, entry: 8 },
  };
  const postMessage = (question: string) => {
    if (question !== "ahead") asked.push(JSON.parse(question));
    return Promise.reject(new Error(JSON.stringify(answers[asked.at(-1)?.call ?? question] ?? { ok: null })));
  };
  window.webkit = { messageHandlers: { orvane: { postMessage } } };
  vi.resetModules();
  const { desktop } = await import("./desktop");

  const [user] = await desktop.call("list_users", {});
  const { roles } = await desktop.call("roles", {});
  const patch = { display_name: "Ana", is_active: true, roles: [] };
  await desktop.call("update_user", { uid: "ana", patch }, user);
  await desktop.call("update_role_permissions", { role: "ventas", permissions: [] }, roles[0]);
  await desktop.call("update_user", { uid: "ana", patch }, null);
  expect(asked.slice(2).map(({ shown }) => shown)).toEqual([7, 8, undefined]);
});
