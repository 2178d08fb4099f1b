import { copyFileSync, existsSync, mkdirSync, readFileSync, rmSync } from "node:fs";
import { dirname, join } from "node:path";
import { press } from "./desktop.mjs";
import { PROGRAM } from "./window.mjs";

/**
 * Clicks "Imprimir" and has the desktop's dialog write NAME.pdf, which is kept beside the pictures.
 * Answers the paper's text.
 */
export async function printToFile(window, home, name) {
  await window.run(() => {
    const read = () => (globalThis.printed = document.querySelector(".paper")?.textContent ?? globalThis.printed);
    new MutationObserver(read).observe(document.body, { childList: true });
  });
  await window.click("Imprimir");
  press("^(Print|Imprimir)$", "Tab", "Home", "Return");
  const file = join(home.HOME, `${name}.pdf`);
  await window.until(() => existsSync(file) && readFileSync(file, "latin1").includes("%%EOF"));
  await window.until(() => window.run(() => !document.querySelector(".paper"))); // the program goes on
  const pictures = join(dirname(PROGRAM), "screenshots");
  mkdirSync(pictures, { recursive: true });
  copyFileSync(file, join(pictures, `${name}.pdf`));
  rmSync(file); // or the dialog would ask before it writes the next one
  return window.run(() => globalThis.printed);
}
