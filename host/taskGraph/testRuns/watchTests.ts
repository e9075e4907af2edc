import { basename } from "node:path";
import type { DagTestResult, GivenTests } from "../../../contract";
import { changedFiles, fingerprintFolder } from "../testFolder";

const TEST_SOURCE = /(test|spec)[^/]*\.([cm]?[jt]sx?|py|rb|go|rs|java|kt|cs|php|c|cc|cpp|sh)$/i;

/** Whether a file is the test script or a test, which a test run mustn't change. */
export const isTestSource = (name: string, script: string): boolean =>
  basename(name) === basename(script) || TEST_SOURCE.test(name);

/** Notes the state of a task's tests. The returned function tells which have changed since. */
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
