import { mkdtemp, realpath, stat } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import type { DagTestResult, GivenTests } from "../../../contract";
import { startAwakeTimer } from "../../../contract/awakeTimer";
import type { Shells } from "../../agent/commands/shells";
import { isInside } from "../../agent/paths/chatPaths";
import { removeTemporary } from "../../storage/removeTemporary";
import { shellQuote } from "../../system/quote";
import { type Printed, readPrinted } from "./readPrinted";
import { changedTests, watchTests } from "./watchTests";

interface TestRun {
  script: string;
  project: string;
  pageId?: string;
  signal?: AbortSignal;
  /** the tests that the script runs; changes to them are reported */
  tests?: GivenTests;
}

export interface TestRuns {
  /** Resolves even if the script fails. The result's `error` then says why. */
  run(run: TestRun): Promise<DagTestResult>;
  stop(fits: (run: TestRun) => boolean): void;
}

const LIMIT_MS = 5 * 60_000;
/** A script that prints more than this is stopped, so that it can't fill the disk. */
const MOST_BYTES = 2 ** 30;
const SIZE_CHECK_MS = 500;

export function createTestRuns(shells: Shells, limitMs = LIMIT_MS): TestRuns {
  const running = new Map<TestRun, AbortController>();

  async function execute({ script, project }: TestRun, outputFile: string, abort: AbortController) {
    const { signal } = abort;
    await shells.warmUp();
    const command = shells.run({
      text: `bash ${shellQuote(resolve(project, script))}`,
      cwd: project,
      env: { CI: "true", NO_COLOR: "1" },
      outputFile,
    });
    command.stdout.resume();
    command.stderr.resume();
    const limit = startAwakeTimer(limitMs, () =>
      abort.abort(`The test script didn't end within ${limitMs / 1000} s and was stopped.`),
    );
    const sizeCheck = setInterval(async () => {
      const { size = 0 } = (await stat(outputFile).catch(() => null)) ?? {};
      if (size > MOST_BYTES) abort.abort("The test script printed more than 1 GB and was stopped.");
    }, SIZE_CHECK_MS);
    if (signal.aborted) void command.stop();
    signal.addEventListener("abort", command.stop, { once: true });
    const { code } = await command.ended;
    limit.stop();
    clearInterval(sizeCheck);
    signal.removeEventListener("abort", command.stop);
    return judge(await readPrinted(outputFile), code ?? -1, signal.reason);
  }

  return {
    async run(run) {
      const abort = new AbortController();
      const stop = () => abort.abort(STOPPED);
      running.set(run, abort);
      if (run.signal?.aborted) stop();
      run.signal?.addEventListener("abort", stop, { once: true });
      const folder = await mkdtemp(join(tmpdir(), "vantre-tests-"));
      try {
        if (await isScriptOf(run)) {
          const lookAgain = run.tests && (await watchTests(run.tests, run.script));
          const result = await execute(run, join(folder, "output"), abort);
          // If the run was stopped, nobody needs to know whether the tests have changed.
          return abort.signal.aborted ? result : { ...result, ...(await lookAgain?.()) };
        }
        const missing = `There is no test script ${run.script} inside the project.`;
        const { testDir, files } = run.tests ?? {};
        const changed = testDir && files ? await changedTests({ testDir, files }) : [];
        // Perhaps an agent has removed the script. If the result lists changed tests, the user is asked at once what to
        // do.
        return {
          ...judge({ rawOutput: "" }, -1, missing),
          ...(changed.length > 0 && { changedTests: changed }),
        };
      } finally {
        running.delete(run);
        run.signal?.removeEventListener("abort", stop);
        await removeTemporary(folder);
      }
    },
    stop: (fits) => {
      for (const [run, abort] of running) if (fits(run)) abort.abort(STOPPED);
    },
  };
}

const STOPPED = "The test run was stopped.";

async function isScriptOf({ script, project }: TestRun): Promise<boolean> {
  try {
    const path = await realpath(resolve(project, script));
    return isInside(path, await realpath(project)) && (await stat(path)).isFile();
  } catch {
    return false;
  }
}

/** Makes the result of a test run. The tests have passed only if both the exit code and the printed results say so. */
function judge(
  { counts, rawOutput, perTestResults }: Printed,
  exitCode: number,
  failure?: string,
): DagTestResult {
  const { passed = 0, total = 0 } = counts ?? {};
  const error =
    failure ??
    (!counts
      ? 'The test script printed no line "tests passed N out of M".'
      : passed > total
        ? `The test script counts ${passed} passed tests out of ${total}.`
        : undefined);
  const arePassing =
    !error && total > 0 && passed === total && !perTestResults?.some(({ status }) => status === "FAIL");
  const note =
    arePassing && exitCode !== 0
      ? `All tests passed, but the script's exit code is ${exitCode}, not 0.\n\n`
      : "";
  return {
    passed,
    total,
    allPassed: arePassing && exitCode === 0,
    exitCode,
    rawOutput: note + rawOutput,
    ...(error && { error }),
    ...(perTestResults && { perTestResults }),
  };
}
