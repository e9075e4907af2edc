/*
 * Writes small bash scripts into a temporary project and runs them through `createTestRuns`, so
 * the shell, the output file, its parsing and the verdict are tested together. The cases share one
 * set of shells and one script path, so they have to run one after another.
 */
import { mkdir, mkdtemp, rm, symlink, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, it } from "vitest";
import { createShells } from "../../agent/commands/shells";
import { createTestRuns } from "./testRuns";

const folder = await mkdtemp(join(tmpdir(), "test-runs-"));
/**
 * The space makes a run fail if the script's path isn't quoted for the shell.
 */
const project = join(folder, "my project");
await mkdir(project);
const shells = createShells();
afterAll(async () => {
  await shells.stopAll();
  await rm(folder, { recursive: true });
});

async function run(text: string, limitMs?: number) {
  const script = join(project, "run-tests.sh");
  await writeFile(script, text);
  return createTestRuns(shells, limitMs).run({ script, project });
}

const block = (lines: string) => `echo '===VANTRE_TEST_RESULTS===\n${lines}\n===END_TEST_RESULTS==='; `;

// A boolean is the expected `allPassed` with no error, and a pattern is the expected error. `seq
// 200000` prints about 1.3 MB, so the backward search in steps of 256 KB finds the counts only in
// its fifth piece.
it.each([
  [
    "the last counts, in colour",
    "echo tests passed 0 out of 2; printf 'tests passed \\e[32m2\\e[0m out of 2\\r\\nbye'",
    true,
  ],
  ["counts before much other output", "echo tests passed 1 out of 1; seq 200000", true],
  ["a failing test", "echo tests passed 1 out of 2", false],
  ["no tests", "echo tests passed 0 out of 0", false],
  ["a wrong exit code", "echo tests passed 1 out of 1; exit 3", false],
  ["a FAIL line that the counts deny", `${block("FAIL: a")}echo tests passed 1 out of 1`, false],
  ["no counts", "echo all good", /no line/],
  ["impossible counts", "echo tests passed 3 out of 2", /3 passed tests out of 2/],
])("judges %s", async (_what, script, expected) => {
  const { allPassed, error, rawOutput } = await run(script);
  expect(allPassed).toBe(expected === true);
  expect(error).toEqual(expected instanceof RegExp ? expect.stringMatching(expected) : undefined);
  // Long output keeps 9997 bytes from each end plus a gap of 5 characters, 19,999 in all.
  expect(rawOutput.length).toBeLessThanOrEqual(20_000);
});

it("reads the last block of single results", async () => {
  // Only a FAIL line is split at " | ", so the passing test keeps its whole name. Lines with
  // neither prefix are dropped.
  const { perTestResults } = await run(
    `${block("PASS: old")}${block("PASS: a | b\nFAIL: c | d | e\nnoise")}`,
  );
  expect(perTestResults).toEqual([
    { name: "a | b", status: "PASS" },
    { name: "c", status: "FAIL", error: "d | e" },
  ]);
});

it("stops a script that hangs, whatever it has printed", async () => {
  // The printed counts alone would pass, but the reason for the abort takes precedence over them.
  expect(await run("echo tests passed 1 out of 1; sleep 600", 300)).toMatchObject({
    allPassed: false,
    error: expect.stringContaining("didn't end"),
  });
});

it("tells that tests were deleted", async () => {
  // The folder was never created, so the listed file has no fingerprint now and counts as changed.
  const tests = { testDir: join(project, "gone"), files: { "run-tests.sh": "hash" } };
  const result = await createTestRuns(shells).run({ script: "gone/run-tests.sh", project, tests });
  expect(result).toMatchObject({ error: expect.anything(), changedTests: ["run-tests.sh"] });
});

it("runs nothing outside the project", async () => {
  await writeFile(join(folder, "outside.sh"), "echo tests passed 1 out of 1");
  // The link lies inside the project but resolves to a file outside it. The empty output shows
  // that the script didn't run.
  await symlink("../outside.sh", join(project, "link.sh"));
  expect(await createTestRuns(shells).run({ script: "link.sh", project })).toMatchObject({
    rawOutput: "",
    error: expect.stringContaining("no test script"),
  });
});
