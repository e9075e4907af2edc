/*
 * Writes two requests for judgement on a task whose implementation failed. The self-review goes to
 * the agent that wrote the tests and asks only for mechanical bugs. The revision prompt goes to a
 * judge, who gets the task, its completed dependencies, the failure history and any blocked
 * report, and must answer with SubmitRevisionVerdict. Both show the attempts through the same test
 * matrix, so that patterns across attempts stand out.
 */
import type { BlockedReport, DagTask, ImplementationAttempt } from "../../../../contract";
import type { DagTasks } from "../../store/session";
import { buildTestMatrix, detectPattern, statusIn } from "../../store/testMatrix";
import type { DagTaskEntry } from "../entry";
import { toProjectRelative } from "../runDir";
import { bullets, fenced, lines, outputSection, paragraphs } from "./paragraphs";

/**
 * Attempts without a test result are filtered out first, so they count neither in the "All N"
 * sentence nor as columns. The numbers in the headings are the attempts' own: if attempt 2 has no
 * result, the columns are #1 and #3.
 */
export function buildSelfReviewMessage(all: readonly ImplementationAttempt[]): string {
  const attempts = all.filter(({ testResult }) => testResult);
  // Without rows there is nothing to tabulate, and the message falls back to one line of totals
  // for each attempt.
  const rows = buildTestMatrix(attempts);
  // The header, the separator and each body row need the same number of cells, or the Markdown
  // table breaks. Two attempts make four: name, #1, #2 and pattern. A dash fills the cell of a
  // test that has no status in an attempt.
  const row = (cells: string[]) => `| ${cells.join(" | ")} |`;
  return paragraphs(
    "## Implementation Failed — Self-Review Required",
    `All ${attempts.length} implementation attempt(s) failed. You wrote the tests; now review them for mechanical issues.`,
    rows.length
      ? [
          "### Per-Test Failure Matrix",
          lines(
            row(["Test Name", ...attempts.map(({ attempt }) => `#${attempt}`), "Pattern"]),
            `|-----------|${attempts.map(() => "---").join("|")}|---------|`,
            rows.map((test) =>
              row([
                test.name,
                ...attempts.map(({ attempt }) => statusIn(test, attempt) ?? "—"),
                detectPattern(test),
              ]),
            ),
          ),
        ]
      : [
          "### Aggregate Results",
          bullets(
            attempts.map(
              ({ attempt, modelTier, testResult }) =>
                `Attempt #${attempt} (${modelTier}): ${testResult?.passed}/${testResult?.total} passing`,
            ),
          ),
        ],
    outputSection("### Last Attempt Output", attempts.at(-1)?.testResult?.rawOutput),
    "### Instructions",
    lines(
      "Review your tests for **mechanical bugs only**:",
      "- Incorrect imports or paths",
      "- Wrong module names or typos",
      "- Missing test infrastructure (setup/teardown)",
      "- Assertions that test implementation details instead of behavior",
    ),
    "**Do NOT simplify tests.** Do NOT weaken assertions. Do NOT reduce test coverage.",
    lines(
      "After fixing mechanical issues, run the tests again to verify that they still fail (RED phase).",
      'If the tests are correct, state "Tests confirmed correct — no mechanical issues found."',
    ),
  );
}

/**
 * A blocked report takes the place of the failure reason, since it says in more detail why work
 * stopped. If no self-review result was recorded, the prompt states "confirmed_correct".
 */
export function buildRevisionPrompt(
  entry: DagTaskEntry,
  { id, title, dependencies }: DagTask,
  tasks: DagTasks,
): string {
  const {
    description,
    blockedReport,
    testScript,
    relevantFiles = [],
    implementationAttempts: attempts,
  } = entry;
  // Ids that the plan doesn't hold vanish here, as do dependencies that haven't completed. The
  // full list of ids still appears under Dependencies.
  const completed = dependencies
    .flatMap((other) => tasks.get(other) ?? [])
    .filter(({ phase }) => phase === "completed");
  // Strips the last folder and any slashes after it, to get from one task's tests to the folder
  // they share: "tests/dag-runs/my-run/t1/" becomes "tests/dag-runs/my-run". The first completed
  // dependency with a testDir supplies the path; if there is none, the sentence about the tests is
  // left out.
  const artifacts = completed.find(({ testDir }) => testDir)?.testDir?.replace(/\/?[^/]*\/*$/, "");
  const rows = buildTestMatrix(attempts);
  return paragraphs(
    lines(`## Task: ${title}`, `## Task ID: ${id}`),
    description && lines("## Description", description),
    blockedReport
      ? blockedSection(blockedReport)
      : entry.failureReason && lines("## What Went Wrong", entry.failureReason),
    dependencies.length && lines("## Dependencies", `Depends on: ${dependencies.join(", ")}`),
    completed.length &&
      lines(
        "## Completed Dependencies",
        `Upstream tasks: ${completed.map((task) => `${task.id} (${task.title})`).join(", ")}.`,
        artifacts &&
          `Their tests are in \`${toProjectRelative(artifacts)}/\` (one subdirectory per task id). Inspect them only if a failing test points at upstream drift in naming, signatures or conventions.`,
      ),
    testScript && lines("## Test Script", `\`${testScript}\``),
    rows.length && [
      "## Per-Test Failure Matrix",
      bullets(
        rows.map((test) => {
          // Gives one test's history in a line, such as "#1: FAIL (timeout), #2: PASS", so that
          // the judge can tell a steady failure from a changing one.
          const results = test.results.map(
            ({ attempt, status, error }) => `#${attempt}: ${status}${error ? ` (${error})` : ""}`,
          );
          return `**${test.name}** [${detectPattern(test)}]: ${results.join(", ")}`;
        }),
      ),
    ],
    outputSection("## Last Attempt Output", attempts.at(-1)?.testResult?.rawOutput),
    lines("## Discovery Self-Review Result", entry.selfReviewResult ?? "confirmed_correct"),
    relevantFiles.length && lines("## Relevant Source Files", bullets(relevantFiles)),
    "## Instructions",
    lines(
      `Diagnose why implementation failed despite ${rows.length} test(s) being analyzed.`,
      "Then call **SubmitRevisionVerdict** with your diagnosis.",
      "You judge this task; you don't implement it, and nobody answers questions. Your only other tools are Read, Glob, Grep, Bash, Edit and Write. Nobody applies patches for you: for `fix_tests`, edit the tests first. Each must still fail without the implementation.",
    ),
  );
}

/**
 * Returns separate paragraphs, which the caller's paragraphs call flattens into its own. The
 * excerpt is fenced and cut at the default length, which is one more reason why the judge is told
 * to read the test file itself. The approaches are indented to sit under their list item.
 */
const blockedSection = ({
  reason,
  evidence,
  triedApproaches,
  suggestedResolution,
}: BlockedReport): string[] => [
  "## ⚠️ Impl Agent Reported BLOCKED",
  "The implementation agent stopped and reported that the task cannot be satisfied as written. Its report follows. **Read the test file before deciding**: the excerpt is the agent's quote and not authoritative.",
  lines(
    `- **Reason:** \`${reason}\``,
    `- **Test file:** \`${evidence.testFile}\``,
    evidence.testIds?.length && `- **Test IDs:** ${evidence.testIds.join(", ")}`,
    "- **Excerpt (quoted from test):**",
    fenced(evidence.excerpt),
    "- **Tried approaches:**",
    triedApproaches.map((approach) => `  - ${approach}`),
    `- **Impl's suggested resolution:** ${suggestedResolution}`,
  ),
  "If the test is really broken, correct it and submit `fix_tests`. If the agent misread it, submit `retry` with hints. Otherwise escalate to a human.",
];
