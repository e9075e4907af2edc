import { basename } from "node:path";
import type { DagTestResult, GivenTests } from "../../../contract";
import { changedFiles, fingerprintFolder, TEST_SOURCE, WRITTEN_BY_RUNS } from "../testFolder";

/** Whether a file is a test, or the script that runs the tests. A test run must not change such files. */
export const isTestSource = (name: string, script: string): boolean =>
  basename(name) === basename(script) || TEST_SOURCE.test(name);

/**
 * Finds out whether a test run changes the tests. Call this before the run, and the returned function after the run.
 * That function returns the names of the changed tests. Whatever else a run writes or deletes in the folder, such as
 * temporary files, reports and snapshots, is no change of the tests.
 *
 * `files` holds the fingerprints that the test files should have. If some files already differ from them before the
 * run, the names of these files are returned instead.
 */
export async function watchTests({ testDir, files = {} }: GivenTests, script: string) {
  const before = await fingerprintFolder(testDir);
  const changedBefore = changedFiles(files, before);
  return async (): Promise<Pick<DagTestResult, "testFiles" | "changedTests">> => {
    const after = await fingerprintFolder(testDir);
    const rewritten = changedFiles(before, after).filter((name) => isTestSource(name, script));
    const changedTests = changedBefore.length ? changedBefore : rewritten;
    const testFiles = Object.fromEntries(
      Object.entries(after).map(([name, print]) => {
        const isOfTests = before[name] === print || isTestSource(name, script);
        return [name, isOfTests ? print : WRITTEN_BY_RUNS];
      }),
    );
    return changedTests.length ? { testFiles, changedTests } : { testFiles };
  };
}

/** Lists what is different in the test folder. New files count too, since an agent may have corrected the tests. */
export async function changedTests({ testDir, files }: Required<GivenTests>): Promise<string[]> {
  const now = await fingerprintFolder(testDir);
  return [...changedFiles(files, now), ...Object.keys(now).filter((name) => !Object.hasOwn(files, name))];
}
