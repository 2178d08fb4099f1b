// Walks through the pages of the ten years in the real window, and tells how long after the click each one stood.
import { execFileSync } from "node:child_process";
import { env } from "../window/desktop.mjs";
import { Window } from "../window/window.mjs";

const EACH_MS = 100;
const MOST_MS = 50;
const WALKS = 4;

const MENU = ".side nav a, .side footer a";
const OTHER_TABS = "main [role=tab][aria-selected=false], .settings nav a:not([aria-current])";
const FIRST_ROW = "main .opens [aria-rowindex='2']";
const BUTTONS = "main .page-header button";
const OPENS_EDITOR =
  /^(Nueva (venta|cotización|orden|importación)|Registrar factura|Realizar|Transferir|Agregar stock)/;

/** Runs in the page: what the user would call these. */
function names(selector) {
  return [...document.querySelectorAll(selector)].map(element => element.innerText.split("\n")[0].trim());
}

/**
 * Runs in the page. Clicks, and answers where that led, and the milliseconds until the last change was drawn: after it
 * nothing is asked of the program, nothing spins, and for a while nothing changes.
 */
async function click(selector, name, atRest) {
  const wait = milliseconds => new Promise(done => setTimeout(done, milliseconds));
  const program = webkit.messageHandlers.orvane;
  if (!program.open) {
    const ask = program.postMessage.bind(program);
    program.open = new Set();
    program.postMessage = message => {
      const answer = ask(message);
      const ended = () => program.open.delete(answer);
      program.open.add(answer);
      answer.then(ended, ended);
      return answer;
    };
  }
  const control = [...document.querySelectorAll(selector)].find(element => element.innerText.startsWith(name));
  if (!control) throw new Error(`nothing here is called ${name}`);

  let drawn = 0;
  // While it draws, the page runs no timer. The screen shows the same some 10 milliseconds later, whatever the page.
  const changes = new MutationObserver(() => {
    drawn = Number.POSITIVE_INFINITY;
    setTimeout(() => (drawn = performance.now()));
  });
  changes.observe(document.body, { subtree: true, childList: true, characterData: true, attributes: true });
  const begin = performance.now();
  control.click();
  do {
    await wait(10);
    if (document.getAnimations().some(animation => animation.playState === "running")) drawn = performance.now();
  } while (
    program.open.size > 0 ||
    document.querySelector(".spinner, .frame-page > :empty") ||
    performance.now() - Math.max(begin, drawn) < atRest
  );
  changes.disconnect();
  if (!drawn) throw new Error(`${name} shows nothing new`);
  return [location.hash, drawn - begin];
}

const times = new Map();
let atRest = 300; // a page's first visit also reads its script
async function visit(window, selector, name) {
  const [address, time] = await window.run(click, selector, name, atRest);
  const page = address.replace(/[0-9a-f-]{36}/, "…");
  times.set(page, [...(times.get(page) ?? []), time]);
}

/** What the page in front leads to: the record in its first row, and its editors. */
async function visitFurther(window, item, tab) {
  const rows = await window.run(names, FIRST_ROW);
  const editors = (await window.run(names, BUTTONS)).filter(name => OPENS_EDITOR.test(name));
  for (const way of [...rows.slice(0, 1).map(() => [FIRST_ROW, ""]), ...editors.map(name => [BUTTONS, name])]) {
    await visit(window, ...way);
    await window.run(click, MENU, item, atRest);
    if (tab) await window.run(click, OTHER_TABS, tab, atRest);
  }
}

async function walk(window) {
  for (const item of await window.run(names, MENU)) {
    await visit(window, MENU, item);
    const tabs = await window.run(names, OTHER_TABS);
    await visitFurther(window, item);
    for (const tab of tabs) {
      await visit(window, OTHER_TABS, tab);
      await visitFurther(window, item, tab);
    }
  }
}

execFileSync(`${process.argv[2]}/bench`, ["--into", env.XDG_DATA_HOME], {
  env,
  stdio: ["ignore", "ignore", "inherit"],
});
const window = await Window.open({});
await window.until(() => window.run(() => document.querySelector(".bell .count") !== null));
await new Promise(done => setTimeout(done, 3000)); // meanwhile it proves the audit log and reads its scripts
await visit(window, MENU, "Configuración");
for (let walks = 0; walks < WALKS; walks++) {
  await walk(window);
  atRest = 100;
}
await window.close();

const median = times => [...times].sort((a, b) => a - b)[times.length >> 1];
const pages = [...times].map(([page, [first, ...later]]) => [first, median(later), EACH_MS, page]);
for (const page of pages) console.log(...page);
console.log(median(pages.map(page => page[0])), median(pages.map(page => page[1])), MOST_MS, "the middle one of them");
