import { expect, test } from "vitest";
import { niceCeiling } from "./chart";

test("an axis ends on a round number", () => {
  expect([7_300_000, 2_400_000, 1000, 0, -5].map(niceCeiling)).toEqual([10_000_000, 2_500_000, 1000, 1, 1]);
});
