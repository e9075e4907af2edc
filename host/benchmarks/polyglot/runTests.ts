import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { BUILDER_IMAGE } from "../../../contract";
import { docker, runContainer, withContainer } from "../docker";
import { assembleForTests, type Exercise } from "./exercises";

export const TEST_SECONDS = 180;

export interface TestOutcome {
  /** nothing when the tests passed */
  failure?: "build" | "test" | "timeout";
  output: string;
}

const BUILD_FAILURE =
  /SyntaxError|IndentationError|could not compile|\[build failed\]|Compilation failed|CMake Error|:\d+:\d+: (fatal )?error:/;

interface TestRun {
  exercise: Exercise;
  language: string;
  codes: string;
  container: string;
  signal: AbortSignal;
}

/** The files are copied in, not mounted, so nothing that belongs to the container's root stays behind. */
export async function runTests({
  exercise,
  language,
  codes,
  container,
  signal,
}: TestRun): Promise<TestOutcome> {
  // The C++ builds take their target's name from the folder.
  const workdir = `/workspace/${basename(exercise.folder)}`;
  const scratch = await mkdtemp(join(tmpdir(), "vantre-case-"));
  try {
    await assembleForTests(exercise, codes, scratch);
    const create = ["-w", workdir, BUILDER_IMAGE, `/test-scripts/${language}-test.sh`];
    const { output, exitCode, timedOut } = await withContainer(container, create, async () => {
      await docker(["cp", `${scratch}/.`, `${container}:${workdir}`], { signal });
      return runContainer(container, { signal, timeoutMs: TEST_SECONDS * 1000 });
    });
    if (timedOut)
      return { failure: "timeout", output: `${output}\nThe tests didn't end within ${TEST_SECONDS} s.` };
    if (exitCode === 0) return { output };
    return { failure: BUILD_FAILURE.test(output) ? "build" : "test", output };
  } finally {
    await rm(scratch, { recursive: true, force: true });
  }
}
