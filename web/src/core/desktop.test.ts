// @vitest-environment jsdom

import { expect, test } from "vitest";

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
