/*
 * Writes the messages for the agent that investigates a task and writes its tests. The first
 * prompt sets out the task, its dependencies and where the tests belong, and ends with a filled-in
 * ReportDiscovery call. A shorter text resumes an interrupted conversation, and another sends the
 * agent back to its tests when some of them pass before there is an implementation. The functions
 * only build strings from their arguments.
 */
import { type DagTask, type DagTestResult, testMark } from "../../../../contract";
import type { DagSession } from "../../store/session";
import { toProjectRelative } from "../runDir";
import { bullets, interrupted, lines, outputSection, paragraphs } from "./paragraphs";

/**
 * Paths in the prose are shortened by toProjectRelative, while the report template keeps them as
 * built from runDir. The template quotes them with JSON.stringify, so that a backslash or quote in
 * a path still gives a valid string literal.
 */
export function buildDiscoveryPrompt(
  { id, title, description, dependencies }: DagTask,
  { tasks, mainTaskSummary }: DagSession,
  runDir: string,
): string {
  const testDir = `${runDir}/${id}`;
  const testScript = `${testDir}/run-tests.sh`;
  // The first argument is the last segment of runDir: "tests/dag-runs/my-run" gives "my-run".
  // Without a slash, lastIndexOf returns -1 and the slice starts at 0, so the whole string is
  // used. A trailing slash would leave it empty.
  const mark = testMark(runDir.slice(runDir.lastIndexOf("/") + 1), id);
  const name = (other: string) => (tasks.has(other) ? `${other} (${tasks.get(other)?.title})` : other);
  // A dependency that isn't in the plan counts as not skipped, so it's still listed under
  // Dependencies, by its bare id because there is no title to add.
  const isSkipped = (other: string) => tasks.get(other)?.status === "skipped";
  const skipped = dependencies.filter(isSkipped).map(name);
  const named = dependencies.filter((other) => !isSkipped(other)).map(name);
  // Sections without content turn into 0 or an empty string, which paragraphs drops together with
  // the heading. Skipped dependencies have their own section because their code may not exist, and
  // the agent mustn't be told to align with it.
  return paragraphs(
    lines("## Main Task", mainTaskSummary.trim() || "(no summary available)"),
    lines(`## Your Subtask: ${title}`, `## Task ID: ${id}`),
    description && lines("## Description", description),
    named.length &&
      lines(
        "## Dependencies",
        `This task depends on: ${named.join(", ")}.`,
        `Their tests live alongside yours at \`${toProjectRelative(runDir)}/\` (one subdirectory per task id). You may skim them to align with an upstream task's naming, signatures or conventions.`,
      ),
    skipped.length &&
      lines(
        "## Skipped",
        `This task was to follow ${skipped.join(", ")}, which the user has skipped. The plan hasn't built that. Unless it's there anyway, do without it, and tell the implementing agent so.`,
      ),
    lines(
      "## Test Artifacts",
      `- Test directory: \`${toProjectRelative(testDir)}/\``,
      `- Test script: \`${toProjectRelative(testScript)}\``,
      "- The script must output `tests passed N out of N` as its final line",
      "- It is run with `bash` in the project folder, and must exit with 0 when all tests pass",
      `- The names of Python files end in \`_${mark}.py\`, as in \`test_example_${mark}.py\`, and there is no \`__init__.py\`: a second file of one name would stop the project's own tests from running`,
    ),
    lines(
      "## Import Paths",
      "The test directory sits 4 levels under the project root (`tests/dag-runs/<run-slug>/<taskId>/`), so imports of project source need four `../` segments, not three (three land inside `tests/`). Prefer relative imports to absolute filesystem paths, which embed the user's home directory and are not portable.",
    ),
    lines(
      "## Report Template",
      "When done, call **ReportDiscovery** exactly once:",
      "```",
      "ReportDiscovery({",
      `  taskId: "${id}",`,
      '  description: "<what the implementing agent must know beside the task itself>",',
      '  relevantFiles: ["src/example.ts", ...],',
      `  testDir: ${JSON.stringify(`${testDir}/`)},`,
      `  testScript: ${JSON.stringify(testScript)}`,
      "})",
      "```",
    ),
  );
}

/** Repeats the tests' folder: if the project was renamed, the conversation still names the old one. */
export const buildDiscoveryResumePrompt = (taskId: string, runDir: string): string =>
  interrupted(
    "discovery",
    `Re-read your earlier messages, finish the investigation, and call ReportDiscovery exactly once for task \`${taskId}\` when done. Its tests belong in \`${runDir}/${taskId}/\`.`,
  );

/**
 * Here a passing test is the problem. With passed 2 and total 5, the message says that 2/5 tests
 * already pass before any implementation, and asks for those to be fixed.
 */
export function buildRedFailureFeedbackMessage(
  { passed, total, perTestResults = [], rawOutput }: DagTestResult,
  attempt: number,
  maxAttempts: number,
): string {
  // Without per-test results both lists are empty and their sections vanish, which leaves the
  // totals and the raw output to go by. Passing names are set in bold because those are the tests
  // to change.
  const passing = perTestResults.filter(({ status }) => status === "PASS").map(({ name }) => `**${name}**`);
  const failing = perTestResults.filter(({ status }) => status === "FAIL").map(({ name }) => name);
  return paragraphs(
    `## RED Verification Failed (attempt ${attempt}/${maxAttempts})`,
    lines(
      `Your tests did not pass RED verification: **${passed}/${total}** tests already pass before any implementation.`,
      "In TDD all tests must fail in the RED phase: a test that passes is not testing new behavior.",
    ),
    passing.length && ["### Tests that already PASS (must be fixed)", bullets(passing)],
    failing.length && ["### Tests that correctly FAIL (keep these)", bullets(failing)],
    outputSection("### Test Output", rawOutput),
    "### Instructions",
    lines(
      "Fix the passing tests so they test **new behavior that does not exist yet**:",
      "- Check whether the test asserts existing functionality instead of new behavior",
      "- Check whether it imports or calls the wrong function or module",
      "- Check whether the expected values match the current rather than the desired behavior",
      "- Do not delete tests; fix them to test the correct new behavior",
      "- Do not weaken or simplify assertions",
    ),
    "After fixing, the system will automatically re-run RED verification.",
  );
}
