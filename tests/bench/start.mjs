// Starts the program with the ten years, and in turn an empty window of the same engine, on a desktop of its own.
import { execFileSync } from "node:child_process";
import { env, newHome } from "../window/desktop.mjs";

const build = process.argv[2];
execFileSync(`${build}/bench`, ["--into", env.XDG_DATA_HOME], { env, stdio: ["ignore", "ignore", "inherit"] });
const plain = { ...env, ...newHome() };

function time(program, args, env) {
  const begin = performance.now();
  execFileSync(`${build}/${program}`, args, { env, stdio: "ignore", timeout: 60_000 });
  return performance.now() - begin;
}
const starts = Array.from({ length: 12 }, () => ({
  empty: time("empty_window", [], plain),
  whole: time("orvane-erp", ["--until-usable"], env),
}));

const first = starts.shift();
const median = times => times.sort((a, b) => a - b)[times.length >> 1];
const later = { empty: median(starts.map(({ empty }) => empty)), whole: median(starts.map(({ whole }) => whole)) };
console.log(first.whole, later.whole, 1000, "start to the usable page");
console.log(first.whole / first.empty, later.whole / later.empty, 1.2, "the same, in starts of an empty window");
