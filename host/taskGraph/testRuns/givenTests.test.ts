/*
 * Checks GivenTests on files in a temporary folder, with a callback that writes a log instead of
 * running a script. The tests are remembered for one child, checked, edited between checks, and
 * then remembered for a second child with the same script.
 */
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import type { DagTestResult } from "../../../contract";
import { GivenTests } from "./givenTests";

it("reports what changed between two runs until a new child takes the tests, but not a script's own log", async () => {
  const testDir = await mkdtemp(join(tmpdir(), "given-tests-"));
  onTestFinished(() => rm(testDir, { recursive: true }));
  const testScript = join(testDir, "run.sh");
  // Random content gives a file a new fingerprint at each write, even when the name stays the
  // same.
  const put = (name: string) => writeFile(join(testDir, name), crypto.randomUUID());
  const given = new GivenTests();
  const child = {
    parentSessionId: "chat",
    taskId: "a",
    allowedTools: [],
    protectedPaths: { testDir, testScript },
  };
  const changes = async () =>
    (await given.check(testScript, () => put("test.log").then(() => ({}) as DagTestResult))).changedTests;

  await Promise.all(["run.sh", "cases.json", "test.log"].map(put));
  await given.remember({ ...child, childSessionId: "first" }, "page");
  expect([await changes(), await changes()]).toEqual([undefined, undefined]);
  await Promise.all(["cases.json", "conftest.py"].map(put));
  expect(await changes()).toEqual(["cases.json", "conftest.py"]);
  // Both children name the same script, and `check` takes the last one remembered, so the edits
  // above now belong to the starting state.
  await given.remember({ ...child, childSessionId: "second" }, "page");
  expect(await changes()).toBeUndefined();
});
