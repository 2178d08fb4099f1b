// Starts the real window a few times with the ten years, on a desktop of its own, and prints how long it took to be
// usable.
import { execFileSync } from "node:child_process";
import { env } from "../window/desktop.mjs";

const build = process.argv[2];
execFileSync(`${build}/bench`, ["--into", env.XDG_DATA_HOME], { env, stdio: "inherit" });
const times = Array.from({ length: 6 }, () => {
  const begin = performance.now();
  execFileSync(`${build}/orvane-erp`, ["--until-usable"], { env, stdio: "ignore", timeout: 60_000 });
  return performance.now() - begin;
});
const first = times.shift();
console.log(first, times.sort((a, b) => a - b)[2]);
