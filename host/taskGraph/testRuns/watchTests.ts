import { basename } from "node:path";
import type { DagTestResult, GivenTests } from "../../../contract";
import { changedFiles, fingerprintFolder } from "../testFolder";

const TEST_SOURCE = /(test|spec)[^/\\]*\.([cm]?[jt]sx?|py|rb|go|rs|java|kt|cs|php|c|cc|cpp|sh)$/i;

/** Whether a file is a test, or the script that runs the tests. A test run must not change such files. */
export const isTestSource = (name: string, script: string): boolean =>
  basename(name) === basename(script) || TEST_SOURCE.test(name);

/**
 * Finds out whether a test run changes the tests. Call this before the run, and the returned function after the run.
 * That function returns the names of the changed tests.
 *
 * `files` holds the fingerprints that the test files should have. If some files already differ from them before the
 * run, the names of these files are returned instead.
 */
export async function watchTests({ testDir, files }: GivenTests, script: string) {
  const before = await fingerprintFolder(testDir);
  const changedBefore = files ? changedFiles(files, before) : [];
  return async (): Promise<Pick<DagTestResult, "testFiles" | "changedTests">> => {
    const testFiles = await fingerprintFolder(testDir);
    const rewritten = changedFiles(before, testFiles).filter(
      (name) => Object.hasOwn(before, name) && isTestSource(name, script),
    );
    const changedTests = changedBefore.length ? changedBefore : rewritten;
    return changedTests.length ? { testFiles, changedTests } : { testFiles };
  };
}

export const changedTests = async ({ testDir, files }: Required<GivenTests>): Promise<string[]> =>
  changedFiles(files, await fingerprintFolder(testDir));
