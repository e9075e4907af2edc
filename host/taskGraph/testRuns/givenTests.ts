import { basename } from "node:path";
import type { DagChild, DagTestResult, TestPaths } from "../../../contract";
import { changedFiles, type Fingerprints, fingerprintFolder } from "../testFolder";

const TEST_SOURCE = /(test|spec)[^/]*\.([cm]?[jt]sx?|py|rb|go|rs|java|kt|cs|php|c|cc|cpp|sh)$/i;

/**
 * The tests as each implementing child was given them. Any other child's command can reach them too, and so can the
 * user. Who it was can't be told, so a change is reported with the run and not undone.
 */
export class GivenTests {
  private readonly byChild = new Map<string, TestPaths & { pageId: string; prints: Fingerprints }>();

  async remember({ childSessionId, protectedPaths }: DagChild, pageId: string): Promise<void> {
    if (!protectedPaths) return;
    const given = { ...protectedPaths, pageId, prints: new Map() as Fingerprints };
    this.byChild.set(childSessionId, given);
    given.prints = await fingerprintFolder(given.testDir);
  }

  forget(chatId: string): void {
    this.byChild.delete(chatId);
  }

  forgetPage(pageId: string): void {
    for (const [chatId, given] of this.byChild) if (given.pageId === pageId) this.forget(chatId);
  }

  async check(script: string, run: (signal?: AbortSignal) => Promise<DagTestResult>): Promise<DagTestResult> {
    const given = [...this.byChild.values()].findLast(({ testScript }) => testScript === script);
    if (!given) return run();
    const changedTests = changedFiles(given.prints, await fingerprintFolder(given.testDir));
    // A stop that came meanwhile found no run to end.
    const result = await run([...this.byChild.values()].includes(given) ? undefined : AbortSignal.abort());
    if (changedTests.length) return { ...result, changedTests };
    // A script may leave its logs beside itself, but it doesn't rewrite itself or its tests.
    const after = await fingerprintFolder(given.testDir);
    const rewritten = changedFiles(given.prints, after).filter(
      (name) => given.prints.has(name) && (basename(name) === basename(script) || TEST_SOURCE.test(name)),
    );
    if (rewritten.length) return { ...result, changedTests: rewritten };
    given.prints = after;
    return result;
  }
}
