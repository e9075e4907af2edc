/*
 * Judges a model's patch for one instance and records the verdict. `evaluate` saves the patch, has
 * `runHiddenTests` apply and test it in a fresh container, then compares the names of the passing
 * tests with the instance's two lists. A patch that doesn't apply gives a failed verdict, whereas
 * a run without a usable result throws, and then no evaluation.json is written.
 */
import { lstat, mkdtemp, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { SweBenchEvaluationResult, SweBenchTestGroup } from "../../../contract";
import { removeTemporary } from "../../storage/removeTemporary";
import { shellQuote } from "../../system/quote";
import { ASK_DISK, docker, runContainer, withContainer } from "../docker";
import { cutOutput } from "../runProgram";
import type { Instance } from "./catalogue";
import { scriptIn } from "./checkout";
import type { Harness } from "./harness";

export interface Evaluation {
  instance: Instance;
  harness: Harness;
  modelName: string;
  patch: Buffer;
  /** a folder for the result's files */
  folder: string;
  /**
   * Only handed on to the result; the tests run on the image's own checkout, not in this folder.
   */
  workDir: string;
  container: string;
  scratchRoot: string;
  signal: AbortSignal;
}

const LIMIT_MS = 60 * 60_000;
const MOST_DISK = 20 * 2 ** 30;
/**
 * The exit code by which the entry script tells the host that `git apply` failed, as distinct from
 * its other failures, which exit with 1.
 */
const PATCH_REFUSED = 86;

/**
 * The order matters: the patch needs the base commit, and the test setup comes after the patch so
 * that the files it writes win. An empty patch is skipped, since `git apply` would refuse it, and
 * an empty setup becomes ":", since the shell allows no empty group. The exit code of
 * run_script.sh is ignored, because the parser decides which tests passed. An older output.json is
 * deleted first, so it can't pass for the parser's result.
 */
const entryScript = ({ instance, harness, patch }: Evaluation) => `${harness.exports.join("\n")}
cd /app
git reset -q --hard ${shellQuote(instance.listed.base_commit)} -- || exit 1
${patch.length ? `git apply -v /workspace/patch.diff || exit ${PATCH_REFUSED}` : ""}
{ ${instance.testSetup || ":"}
} || exit 1
bash /workspace/run_script.sh ${shellQuote(instance.testFiles.join(","))} > /workspace/stdout.log 2> /workspace/stderr.log
cat /workspace/stdout.log /workspace/stderr.log
${ASK_DISK}
rm -f /workspace/output.json
"$(command -v python || command -v python3)" /workspace/parser.py /workspace/stdout.log /workspace/stderr.log /workspace/output.json || exit 1
`;

/**
 * The benchmark lets a model mend a fault in a program. The result is a patch. This applies the patch in a container
 * and runs tests that the model hasn't seen. Returns what the tests printed, and which of them passed.
 */
async function runHiddenTests(
  evaluation: Evaluation,
  log: string,
): Promise<{ output: string; passing: Set<string>; error?: string }> {
  const { instance, harness, patch, container, signal } = evaluation;
  const scratch = await mkdtemp(join(evaluation.scratchRoot, "evaluation-"));
  const files = {
    "patch.diff": patch,
    "run_script.sh": harness.runScript,
    "parser.py": harness.parser,
    "entry.sh": entryScript(evaluation),
  };
  try {
    for (const [name, content] of Object.entries(files)) await writeFile(join(scratch, name), content);
    return await withContainer(container, scriptIn(instance.image, "bash /workspace/entry.sh"), async () => {
      await docker(["cp", `${scratch}/.`, `${container}:/workspace`], { signal });
      const end = await runContainer(container, { signal, timeoutMs: LIMIT_MS, mostDisk: MOST_DISK });
      const { output, exitCode } = end;
      // Written before the checks below, so the log exists even if one of them throws.
      await writeFile(log, output);
      if (exitCode === PATCH_REFUSED)
        return { output, passing: new Set<string>(), error: "The patch doesn't apply." };
      if (end.timedOut) throw new Error("The tests didn't end within an hour.");
      if (end.wroteTooMuch) throw new Error("The tests were ended: they wrote more than 20 GB.");
      if (exitCode !== 0) throw new Error(`The tests left no result: ${output.trim().slice(-500)}`);
      const result = join(scratch, "output.json");
      await docker(["cp", `${container}:/workspace/output.json`, result], { signal });
      // `lstat` doesn't follow links, so a symbolic link copied out of the container is refused
      // instead of being read on the host.
      if (!(await lstat(result)).isFile()) throw new Error("The tests left no result.");
      const { tests } = JSON.parse(await readFile(result, "utf8")) as {
        tests: { name: string; status: string }[];
      };
      return {
        output,
        passing: new Set(tests.filter(({ status }) => status === "PASSED").map(({ name }) => name)),
      };
    });
  } finally {
    await removeTemporary(scratch);
  }
}

export async function evaluate(evaluation: Evaluation): Promise<SweBenchEvaluationResult> {
  const { instance, harness, modelName, patch, folder, workDir } = evaluation;
  const startedAt = Date.now();
  const paths = {
    patchFilePath: join(folder, "patch.diff"),
    evaluationFilePath: join(folder, "evaluation.json"),
    testOutputFilePath: join(folder, "test_output.log"),
  };
  await writeFile(paths.patchFilePath, patch);
  const { output, passing, error } = await runHiddenTests(evaluation, paths.testOutputFilePath);
  // A test that didn't run counts as failed.
  const group = (names: string[]): SweBenchTestGroup => ({
    total: names.length,
    passed: names.filter((name) => passing.has(name)).length,
    tests: names.map((name) => ({ name, passed: passing.has(name) })),
  });
  const { instance_id, fail_to_pass, pass_to_pass } = instance.listed;
  // Without any `fail_to_pass` tests the verdict is a failure, because `every` alone would accept
  // two empty lists. If 2 of 2 `fail_to_pass` but only 2 of 3 `pass_to_pass` tests passed,
  // `passed` is false too.
  const verdict = {
    instance_id,
    passed: fail_to_pass.length > 0 && [...fail_to_pass, ...pass_to_pass].every((name) => passing.has(name)),
    fail_to_pass: group(fail_to_pass),
    pass_to_pass: group(pass_to_pass),
    error,
    execution_time_ms: Date.now() - startedAt,
  };
  const record = { ...verdict, model: modelName, scripts_commit: harness.commit };
  await writeFile(paths.evaluationFilePath, JSON.stringify(record, null, 2));
  // Of a longer output the result keeps the first 5,000 and the last 15,000 characters. Decoding
  // the patch can garble bytes that aren't UTF-8; patch.diff keeps them exactly.
  return { ...verdict, ...paths, workDir, patch: patch.toString(), test_output: cutOutput(output, 20_000) };
}
