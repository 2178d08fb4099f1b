import { expect, test } from "vitest";
import { logoSize, resizeLogo } from "./logo";

test("a logo keeps its shape and never grows", () => {
  expect(logoSize(4000, 1000)).toEqual([600, 150]);
  expect(logoSize(900, 900)).toEqual([300, 300]);
  expect(logoSize(300, 300)).toEqual([300, 300]);
  expect(logoSize(10_000, 3)).toEqual([600, 1]);
});

test("what is no picture of ours is refused", async () => {
  await expect(resizeLogo(new Blob(["<svg/>"], { type: "image/svg+xml" }))).rejects.toThrow(
    "Usa una imagen PNG, JPG o WebP.",
  );
});
