import { defineConfig } from "vitest/config";

// The C++ build embeds the result: `npm run build -- --emptyOutDir --outDir FOLDER`.
export default defineConfig({
  build: {
    target: "safari16.4", // the oldest WebKitGTK that Debian 12 serves
    cssCodeSplit: false,
    modulePreload: { polyfill: false }, // it would fetch(), which the page's content policy forbids
    reportCompressedSize: false,
  },
  test: { include: ["src/**/*.test.{ts,tsx}"] },
});
