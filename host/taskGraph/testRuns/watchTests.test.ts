/*
 * Plays through a series of test runs on one temporary folder, where writing files stands in for
 * the script. Each run without changed tests hands its fingerprints to the next one as the
 * expected state, so the steps depend on their order.
 */
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import { changedTests, isTestSource, watchTests } from "./watchTests";

it("tells which tests changed since they were given, or what a run rewrote, but not what runs leave there", async () => {
  const testDir = await mkdtemp(join(tmpdir(), "watched-tests-"));
  onTestFinished(() => rm(testDir, { recursive: true, maxRetries: 10 }));
  const put = (...names: string[]) =>
    Promise.all(names.map((name) => writeFile(join(testDir, name), crypto.randomUUID())));
  let files: Record<string, string> | undefined;
  const run = async (...written: string[]) => {
    const lookAgain = await watchTests({ testDir, files }, join(testDir, "run.sh"));
    await put(...written);
    const result = await lookAgain();
    // After a reported change the old fingerprints stay, so the same change would be reported
    // again.
    if (!result.changedTests) files = result.testFiles;
    return result.changedTests;
  };

  await put("run.sh", "a.test.js", "cases.json", "test.log");
  // The first run rewrites the log, which replaces its fingerprint with `WRITTEN_BY_RUNS`. From
  // then on its content is no longer compared.
  expect([await run("test.log"), await run("test.log")]).toEqual([undefined, undefined]);
  // A run that was broken off, or one of the user's.
  await put("test.log", "temporary");
  expect(await run()).toBeUndefined();
  expect(await run("a.test.js")).toEqual(["a.test.js"]);
  // Without expected fingerprints, the next run accepts the rewritten test as the new starting
  // state.
  files = undefined;
  expect(await run()).toBeUndefined();
  await put("cases.json", "conftest.py", ".DS_Store");
  expect(await run()).toEqual(["cases.json"]);
  // Unlike a run, `changedTests` also lists new files. `.DS_Store` is missing because the folder
  // walk ignores it.
  expect(await changedTests({ testDir, files: files ?? {} })).toEqual(["cases.json", "conftest.py"]);
});

it("knows a test by its own name and not by its folder's, on Windows too", () => {
  const names = ["unit/a.test.js", "unit\\a.test.js", "tests/out.js", "tests\\out.js"];
  expect(names.filter((name) => isTestSource(name, "run.sh"))).toEqual(names.slice(0, 2));
});
