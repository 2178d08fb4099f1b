// Runs the tests of the built program and closes with their sum. Arguments name suites and areas; none means all.
import { spawn } from "node:child_process";
import { mkdirSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { availableParallelism } from "node:os";
import { fileURLToPath } from "node:url";

process.chdir(fileURLToPath(new URL("..", import.meta.url)));
const reports = `${process.cwd()}/build/reports`;
rmSync(reports, { recursive: true, force: true });
mkdirSync(reports, { recursive: true });

const suites = { style, program, page, windows, sanitized: () => program("build/sanitized") };
const names = process.argv.slice(2);
const named = names.filter(name => name in suites);
const areas = names.filter(name => !(name in suites));
const wanted = path => areas.length === 0 || areas.some(area => path.includes(area));

/** Runs one program and shows what it said if it failed. `count` takes [passed, failed] from its report. */
function run(name, [command, ...args], count = () => [0, 0], options = {}) {
  return new Promise(done => {
    const child = spawn(command, args, {
      timeout: 30 * 60_000,
      killSignal: "SIGKILL",
      ...options,
      stdio: ["ignore", "pipe", "pipe"],
    });
    let said = "";
    for (const stream of [child.stdout, child.stderr]) stream.on("data", text => (said += text));
    child.on("close", code => {
      let [passed, failed] = [0, 0];
      try {
        [passed, failed] = count();
      } catch {
        code ||= 1;
      }
      if (code !== 0 && !failed) failed = 1; // it broke off
      if (failed) console.log(`\n${name}:\n${said}`);
      done([passed, failed]);
    });
  });
}

const report = name => readFileSync(`${reports}/${name}`, "utf8");
const sum = counts => counts.reduce(([passed, failed], [p, f]) => [passed + p, failed + f], [0, 0]);

async function style() {
  return sum(
    await Promise.all([
      run("format", ["./format", "--check"]),
      run("rooms", ["node", "tests/rooms.mjs"]),
      run("page types", ["npm", "run", "check"], undefined, { cwd: "web" }),
    ]),
  );
}

/** The filter for the tests that stand in the areas' files; the rights of all commands are tried with any of them. */
async function programFilter(tests) {
  if (areas.length === 0) return "*";
  await run("program", [tests, "--gtest_list_tests", `--gtest_output=json:${reports}/list.json`]);
  const all = JSON.parse(report("list.json")).testsuites.flatMap(suite =>
    suite.testsuite.map(test => ({ name: `${suite.name}.${test.name}`, file: test.file.replace(/.*tests\//, "") })),
  );
  const some = all.filter(test => wanted(test.file));
  return some.length === 0
    ? ""
    : all
        .filter(test => some.includes(test) || test.file.endsWith("rights_test.cpp"))
        .map(test => test.name)
        .join(":");
}

async function program(build = "build") {
  const filter = await programFilter(`${build}/tests`);
  if (!filter) return [0, 0];
  const shards = availableParallelism();
  const runShard = (_, shard) => {
    const file = `program-${shard}.json`;
    const env = {
      ...process.env,
      TZ: "America/Santiago",
      GTEST_TOTAL_SHARDS: shards,
      GTEST_SHARD_INDEX: shard,
      GTEST_FILTER: filter,
    };
    const count = () => {
      const { tests, failures, disabled } = JSON.parse(report(file));
      return [tests - failures - disabled, failures];
    };
    return run("program", [`${build}/tests`, "--gtest_brief=1", `--gtest_output=json:${reports}/${file}`], count, {
      env,
    });
  };
  return sum(await Promise.all(Array.from({ length: shards }, runShard)));
}

function page() {
  const count = () => {
    const { numPassedTests, numFailedTests } = JSON.parse(report("page.json"));
    return [numPassedTests, numFailedTests];
  };
  const reporters = ["--reporter=default", "--reporter=json", `--outputFile.json=${reports}/page.json`];
  return run("page", ["npm", "test", "--", "--passWithNoTests", ...reporters, ...areas], count, { cwd: "web" });
}

/** Each file has a desktop of its own, and a window keeps about two cores busy. */
async function windows() {
  const waiting = readdirSync("tests/window").filter(name => name.endsWith(".test.mjs") && wanted(name));
  const counts = [];
  async function work() {
    for (let name; (name = waiting.shift()); ) {
      const reporters = [
        "--test-reporter=spec",
        "--test-reporter-destination=stdout",
        "--test-reporter=tap",
        `--test-reporter-destination=${reports}/${name}.tap`,
      ];
      const count = () =>
        [/^# pass (\d+)/m, /^# fail (\d+)/m].map(line => Number(report(`${name}.tap`).match(line)[1]));
      counts.push(await run(name, ["node", "--test", ...reporters, `tests/window/${name}`], count));
    }
  }
  await Promise.all(Array.from({ length: Math.ceil(availableParallelism() / 2) }, work));
  return sum(counts);
}

const total = [];
for (const name of named.length > 0 ? named : [...(areas.length > 0 ? [] : ["style"]), "program", "page", "windows"]) {
  const [passed, failed] = await suites[name]();
  console.log(
    name === "style" ? `style: ${failed ? "not clean" : "clean"}` : `${name}: ${passed} passed, ${failed} failed`,
  );
  total.push([passed, failed]);
}
const [passed, failed] = sum(total);
console.log(`${passed} passed, ${failed} failed`);
process.exitCode = failed || (!passed && names.join() !== "style") ? 1 : 0;
