// Runs every test of the built program and closes with their sum.
import { spawn } from "node:child_process";
import { mkdirSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { availableParallelism } from "node:os";

process.chdir(new URL("..", import.meta.url).pathname);
const reports = `${process.cwd()}/build/reports`;
rmSync(reports, { recursive: true, force: true });
mkdirSync(reports, { recursive: true });

/** Runs one program and shows what it said if it failed. `read` takes [passed, failed] from its report. */
function run(name, command, args, report, read, options = {}) {
  return new Promise(done => {
    const child = spawn(command, args, { timeout: 10 * 60_000, killSignal: "SIGKILL", ...options, stdio: ["ignore", "pipe", "pipe"] });
    let said = "";
    for (const stream of [child.stdout, child.stderr]) stream.on("data", text => (said += text));
    child.on("close", code => {
      let [passed, failed] = [0, 0];
      try {
        [passed, failed] = read(readFileSync(`${reports}/${report}`, "utf8"));
      } catch {
        code ||= 1;
      }
      if (code && !failed) failed = 1; // it broke off
      if (failed) console.log(`\n${name}:\n${said}`);
      done([passed, failed]);
    });
  });
}

const sum = counts => counts.reduce(([passed, failed], [p, f]) => [passed + p, failed + f], [0, 0]);

function program() {
  const shards = availableParallelism();
  const read = text => {
    const { tests, failures, disabled } = JSON.parse(text);
    return [tests - failures - disabled, failures];
  };
  return Promise.all(Array.from({ length: shards }, (_, shard) => {
    const report = `program-${shard}.json`;
    const env = { ...process.env, TZ: "America/Santiago", GTEST_TOTAL_SHARDS: shards, GTEST_SHARD_INDEX: shard };
    return run("program", "build/tests", ["--gtest_brief=1", `--gtest_output=json:${reports}/${report}`], report, read, { env });
  })).then(sum);
}

async function page() {
  const read = text => {
    const { numPassedTests, numFailedTests } = JSON.parse(text);
    return [numPassedTests, numFailedTests];
  };
  const options = { cwd: "web" };
  return sum([
    await run("page types", "npm", ["run", "check"], "../build.ninja", () => [0, 0], options),
    await run("page", "npm", ["test", "--", "--reporter=default", "--reporter=json", `--outputFile.json=${reports}/page.json`], "page.json", read, options),
  ]);
}

function windows() {
  const files = readdirSync("tests/window").filter(name => name.endsWith(".test.mjs")).map(name => `tests/window/${name}`);
  const reporters = ["--test-reporter=spec", "--test-reporter-destination=stdout", "--test-reporter=tap", `--test-reporter-destination=${reports}/windows.tap`];
  const read = text => [/^# pass (\d+)/m, /^# fail (\d+)/m].map(count => Number(text.match(count)[1]));
  return run("windows", "node", ["--test", ...reporters, ...files], "windows.tap", read);
}

const total = [];
for (const suite of [program, page, windows]) {
  const [passed, failed] = await suite();
  console.log(`${suite.name}: ${passed} passed, ${failed} failed`);
  total.push([passed, failed]);
}
const [passed, failed] = sum(total);
console.log(`${passed} passed, ${failed} failed`);
process.exitCode = failed || !passed ? 1 : 0;
