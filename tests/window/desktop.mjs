// A desktop for the tests alone: a virtual display, a session bus, and a password store that is unlocked.
// Nothing of it touches the desktop, the keyrings or the businesses of whoever runs the tests.
import { spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

const folder = mkdtempSync(join(tmpdir(), "orvane-window-"));
const running = [];
process.on("exit", () => {
  for (const child of running.reverse()) child.kill("SIGKILL");
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});

/** Starts a program that ends with the tests. */
export function start(command, args, options = {}) {
  const child = spawn(command, args, { env, ...options });
  child.on("error", error => { throw error; });
  child.unref();
  running.push(child);
  return child;
}

/** The first thing that a program says. */
async function said(stream) {
  const [text] = await once(stream, "data");
  stream.destroy();
  return String(text).trim();
}

/** What a program started here must find around it. */
export const env = { ...process.env, ...newHome(), XDG_RUNTIME_DIR: join(folder, "run"), NO_AT_BRIDGE: "1", TZ: "America/Santiago" };
delete env.WAYLAND_DISPLAY;
mkdirSync(env.XDG_RUNTIME_DIR, { mode: 0o700 });

const display = start("Xvfb", ["-displayfd", "3", "-screen", "0", "1280x820x24", "-nolisten", "tcp"], { stdio: ["ignore", "ignore", "ignore", "pipe"] });
env.DISPLAY = ":" + await said(display.stdio[3]);

const bus = start("dbus-daemon", ["--session", "--nofork", "--print-address"], { stdio: ["ignore", "pipe", "ignore"] });
env.DBUS_SESSION_BUS_ADDRESS = await said(bus.stdout);

// It goes to the background once it answers, and ends with its bus.
spawnSync("gnome-keyring-daemon", ["--unlock", "--components=secrets"], { env, input: "prueba", stdio: ["pipe", "ignore", "ignore"] });

/** An empty home folder: a computer on which the program was never opened. */
export function newHome() {
  const home = mkdtempSync(join(folder, "home-"));
  return { HOME: home, XDG_DATA_HOME: join(home, "data"), XDG_CONFIG_HOME: join(home, "config"), XDG_CACHE_HOME: join(home, "cache") };
}
