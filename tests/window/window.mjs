// One window of the program, used as its user does: by the words that he reads.
import { mkdirSync, writeFileSync } from "node:fs";
import { createServer } from "node:net";
import { resolve } from "node:path";
import { env, start } from "./desktop.mjs";

const build = resolve(import.meta.dirname ?? new URL(".", import.meta.url).pathname, "../../build");
const ELEMENT = "element-6066-11e4-a52e-4f735466cecf";
const sleep = milliseconds => new Promise(done => setTimeout(done, milliseconds));

async function freePort() {
  const server = createServer();
  await new Promise(ready => server.listen(0, "127.0.0.1", ready));
  const { port } = server.address();
  await new Promise(closed => server.close(closed));
  return port;
}

/** Runs in the page: the control that the user would call by this name, in the dialog in front if there is one. */
function findControl(kind, name) {
  const selectors = {
    click: "button, a[href], summary, label, option, [role=button], [role=option], [role=menuitem], [role=tab], [role=radio], tr",
    type: "input, textarea, select",
  };
  const words = text => (text ?? "").replace(/\s+/g, " ").trim();
  const front = [...document.querySelectorAll("dialog[open]")].at(-1) ?? document;
  const named = [...front.querySelectorAll(selectors[kind])].filter(element => {
    const names = [element.getAttribute("aria-label"), element.innerText, element.title, element.placeholder, ...[...(element.labels ?? [])].map(label => label.innerText)];
    return element.checkVisibility({ visibilityProperty: true }) && !element.disabled && names.some(text => words(text) === name);
  });
  const part = () => [...front.querySelectorAll(selectors[kind])].find(element =>
    element.checkVisibility({ visibilityProperty: true }) && !element.disabled && [element.innerText, ...[...(element.labels ?? [])].map(label => label.innerText)].some(text => words(text).includes(name)));
  return named[0] ?? part() ?? null;
}

export class Window {
  /** `home` comes from newHome(): windows with the same home are windows on one computer. */
  static async open(home, ...args) {
    const window = new Window();
    const port = await freePort();
    window.driver = start("WebKitWebDriver", [`--port=${port}`], { env: { ...env, ...home }, stdio: ["ignore", "inherit", "inherit"] });
    window.address = `http://127.0.0.1:${port}`;
    const options = { binary: `${build}/orvane-erp`, args: ["--automation", ...args] };
    const capabilities = { alwaysMatch: { "webkitgtk:browserOptions": options, timeouts: { script: 10_000 } } };
    const { sessionId } = await window.#patiently(() => window.#send("POST", "/session", { capabilities }));
    window.address += `/session/${sessionId}`;
    return window;
  }

  async #send(method, path, body) {
    const response = await fetch(this.address + path, { method, body: body && JSON.stringify(body) });
    const { value } = await response.json();
    if (value?.error) throw new Error(`${value.error}: ${value.message}`);
    return value;
  }

  /** Tries again until it works, for at most ten seconds. */
  async #patiently(attempt) {
    for (const end = Date.now() + 10_000; ; await sleep(30)) {
      try {
        return await attempt();
      } catch (error) {
        if (Date.now() > end) throw error;
      }
    }
  }

  /** Runs a function in the page. */
  run(work, ...args) {
    return this.#send("POST", "/execute/sync", { script: `return (${work})(...arguments)`, args });
  }

  #control(kind, name) {
    return this.#patiently(async () => {
      const found = await this.run(findControl, kind, name);
      if (!found) throw new Error(`nothing to ${kind} is called "${name}" here:\n${await this.text()}`);
      return `/element/${found[ELEMENT]}`;
    });
  }

  /** A button, link, row, choice or tab by its words. */
  async click(name) {
    await this.#patiently(async () => this.#send("POST", `${await this.#control("click", name)}/click`, {}));
  }

  /** Fills the field with this label. */
  async type(label, text) {
    const field = await this.#control("type", label);
    await this.#send("POST", `${field}/clear`, {}).catch(() => {});
    await this.#send("POST", `${field}/value`, { text });
  }

  /** Presses one key after the other: press("Control", "k"). */
  async press(...keys) {
    const codes = { Control: "\uE009", Shift: "\uE008", Alt: "\uE00A", Enter: "\uE007", Escape: "\uE00C", Tab: "\uE004", ArrowDown: "\uE015", ArrowUp: "\uE013" };
    const values = keys.map(key => codes[key] ?? key);
    const actions = [...values.map(value => ({ type: "keyDown", value })), ...values.reverse().map(value => ({ type: "keyUp", value }))];
    await this.#send("POST", "/actions", { actions: [{ type: "key", id: "keyboard", actions }] });
  }

  text() {
    return this.run(() => document.body.innerText);
  }

  /** Waits until the page shows this text. */
  async shows(text) {
    await this.#patiently(async () => {
      const page = await this.text();
      if (!page.includes(text)) throw new Error(`"${text}" isn't shown here:\n${page}`);
    });
  }

  /** Keeps a picture as build/screenshots/NAME.png. */
  async picture(name) {
    mkdirSync(`${build}/screenshots`, { recursive: true });
    writeFileSync(`${build}/screenshots/${name}.png`, await this.#send("GET", "/screenshot"), "base64");
  }

  /** Closes the window as its user does. */
  async close() {
    await this.#send("DELETE", "/window");
    this.driver.kill();
  }
}
