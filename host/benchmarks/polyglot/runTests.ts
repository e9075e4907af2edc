import { mkdtemp } from "node:fs/promises";
import { basename, join } from "node:path";
import { BUILDER_IMAGE } from "../../../contract";
import { removeTemporary } from "../../storage/removeTemporary";
import { ASK_DISK, type ContainerEnd, DockerError, docker, runContainer, withContainer } from "../docker";
import { assembleForTests, type Exercise } from "./exercises";
import { TransientTrouble } from "./transientTrouble";

export const TEST_SECONDS = 180;

export interface TestOutcome {
  /** undefined when the tests passed */
  failure?: "build" | "test" | "timeout";
  output: string;
}

const BUILD_FAILURE =
  /SyntaxError|IndentationError|could not compile|\[build failed\]|Compilation failed|CMake Error|:\d+:\d+: (fatal )?error:|error: ld returned/;

/**
 * What each language's tests print when they have passed. The exit code isn't enough: it's also 0 if the solution ends
 * the program early.
 */
const REPORTS: Record<string, RegExp> = {
  python: /\b[1-9]\d* passed\b/,
  javascript: /^Tests:.*\b[1-9]\d* passed\b|^(#|ℹ) pass [1-9]/m,
  // Only the last result counts, because tests in the solution itself run before those of the exercise.
  rust: /^test result: ok\. [1-9]\d* passed(?![\s\S]*^running [1-9])/m,
  // The solution's own output may stand on the same line before "PASS".
  go: /PASS\nok /,
  cpp: /^All tests passed \([1-9]/m,
  java: /^Tests ended: [1-9]\d* passed$/m,
};

/**
 * Makes Gradle print how many tests passed, in the form that `REPORTS` expects. Only the suite without a parent prints
 * this, since it contains all others.
 */
const GRADLE_REPORT = `allprojects { tasks.withType(Test) { afterSuite { suite, result ->
  if (!suite.parent) println "\\nTests ended: $result.successfulTestCount passed"
} } }`;

/** Commands for the languages whose usual test script doesn't print what `REPORTS` looks for. */
const COMMANDS: Record<string, string> = {
  go: "GOFLAGS=-v /test-scripts/go-test.sh",
  java: `mkdir -p ~/.gradle/init.d
echo '${GRADLE_REPORT}' > ~/.gradle/init.d/report.gradle
/test-scripts/java-test.sh`,
};

const scriptFor = (language: string) => `${COMMANDS[language] ?? `/test-scripts/${language}-test.sh`}
code=$?
[ $code = 0 ] && exit
${ASK_DISK}
[ $code -lt 126 ] && exit 1
exit $code`;

/** What build tools print if the tests' packages couldn't be downloaded. */
const FETCH_FAILURES: Record<string, RegExp> = {
  java: /org\.gradle\.wrapper\.|Could not resolve all |Downloading \S+\s+[.\d%]*$/,
  rust: /^error: failed to (get|download|fetch|load source) /m,
  go: /^go: .*(dial tcp|toolchain not available)/m,
};

/** The shell's exit codes for a program that doesn't exist or can't be run. */
const CANNOT_START = new Set([126, 127]);
const MOST_DISK = 2 * 2 ** 30;

type TestsEnd = Pick<ContainerEnd, "output" | "exitCode" | "timedOut" | "wroteTooMuch">;

/**
 * Finds out whether the solution has passed the tests. Throws if the tests couldn't run, for example because a download
 * failed.
 */
export function judgeTests(language: string, end: TestsEnd): TestOutcome {
  const { output, exitCode, timedOut, wroteTooMuch } = end;
  const last = output.trim().slice(-500);
  if (exitCode !== 0 && FETCH_FAILURES[language]?.test(output.trimEnd()))
    throw new TransientTrouble(`The tests' packages couldn't be fetched: ${last}`);
  if (timedOut)
    return { failure: "timeout", output: `${output}\nThe tests didn't end within ${TEST_SECONDS} s.` };
  if (wroteTooMuch)
    return { failure: "test", output: `${output}\nThe tests were ended: they wrote more than 2 GB.` };
  if (exitCode === 0 && REPORTS[language].test(output)) return { output };
  if (exitCode === 0)
    return { failure: "test", output: `${output}\nThe program ended before the tests had run.` };
  if (CANNOT_START.has(exitCode ?? 0) && /not found|No such file|Permission denied/i.test(output))
    throw new DockerError(`The tests couldn't be started: ${last}`);
  return { failure: BUILD_FAILURE.test(output) ? "build" : "test", output };
}

interface TestRun {
  exercise: Exercise;
  language: string;
  codes: string;
  container: string;
  scratchRoot: string;
  signal: AbortSignal;
}

/**
 * Copies an exercise into a container and runs its tests there. The exercise's folder isn't mounted in the container,
 * since the tests would leave files in it that belong to root.
 */
export async function runTests({
  exercise,
  language,
  codes,
  container,
  scratchRoot,
  signal,
}: TestRun): Promise<TestOutcome> {
  // The C++ build needs the exercise's name as the name of the folder.
  const workdir = `/workspace/${basename(exercise.folder)}`;
  const scratch = await mkdtemp(join(scratchRoot, "case-"));
  try {
    await assembleForTests(exercise, codes, scratch);
    const create = ["-w", workdir, BUILDER_IMAGE, "bash", "-c", scriptFor(language)];
    const test = () =>
      withContainer(container, create, async () => {
        await docker(["cp", `${scratch}/.`, `${container}:${workdir}`], { signal });
        return runContainer(container, { signal, timeoutMs: TEST_SECONDS * 1000, mostDisk: MOST_DISK });
      });
    let end = await test();
    // Another container may have filled the disk for a moment, so the tests run once more.
    if (end.exitCode && /No space left on device|ENOSPC/.test(end.output)) end = await test();
    return judgeTests(language, end);
  } finally {
    await removeTemporary(scratch);
  }
}
