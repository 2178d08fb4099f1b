// @vitest-environment jsdom

import { expect, test } from "vitest";
import { LimitNote } from ".";
import { draw } from "./testing";

test.each([
  [999, undefined],
  [1000, "Solo se muestran los 1.000 registros más recientes."],
])("a list of %i tells whether it reached its limit", async (length, told) => {
  await draw(<LimitNote rows={{ length }} newest={1000} />);
  expect(document.querySelector("p")?.textContent).toBe(told);
});
