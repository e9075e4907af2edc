/*
 * Handles a task whose attempts can't go on: the chat that wrote the tests checks them, a separate
 * agent then judges the task, and its verdict becomes a new attempt, a changed plan or a question
 * to the user. Control passes through `entry.phase`, which is set before a chat gets its message,
 * so a report or verdict that comes in another phase can be ignored. `refinementRounds` ends the
 * loop between attempts and verdicts.
 */
import { type BlockedReport, type RevisionVerdict, TASK_ADDITIONS } from "../../../contract";
import { MOST_REFINEMENTS, wereTestsFixed } from "./decisions";
import { beginAnew, type DagTaskEntry, failRunningAttempt } from "./entry";
import { parkForLostTests, spawnImplementationChild } from "./implementation";
import { handleAddPrerequisite, handleSplitTask } from "./mutations";
import { buildRevisionPrompt, buildSelfReviewMessage } from "./prompts/reviewTexts";
import type { Run } from "./run";

/** Asks the agent that wrote the tests to check them, because every model has failed. */
export async function startDiscoverySelfReview(run: Run, entry: DagTaskEntry): Promise<void> {
  // Without messages in that chat nobody remembers writing the tests, so the check is skipped.
  if (!run.hasConversation(entry.discoveryTabId)) return spawnRevisionAgent(run, entry);
  entry.phase = "discovery_self_review";
  entry.revisionVerdict = undefined;
  run.send(entry.discoveryTabId, buildSelfReviewMessage(entry.implementationAttempts), () =>
    spawnRevisionAgent(run, entry),
  );
}

export async function onSelfReviewComplete(run: Run, entry: DagTaskEntry): Promise<void> {
  const result = await run.runTests(entry);
  // A string means that the host couldn't run the tests. That says nothing about them, so the
  // earlier results stay as they are.
  if (typeof result === "string") return spawnRevisionAgent(run, entry);
  // Compares with the result from before the check, so `lastTestResult` may be replaced only after
  // this.
  const isFixed = wereTestsFixed(result, entry.lastTestResult);
  entry.selfReviewResult = isFixed ? "fixed" : "confirmed_correct";
  if (isFixed) return parkForLostTests(run, entry, result) ? undefined : implementAnew(run, entry);
  entry.lastTestResult = result;
  return spawnRevisionAgent(run, entry);
}

export const implementAnew = (run: Run, entry: DagTaskEntry): Promise<void> =>
  spawnImplementationChild(run, entry, { isAnew: true });

export async function onTaskBlocked(run: Run, entry: DagTaskEntry, report: BlockedReport): Promise<void> {
  // A late report from the chat of an earlier attempt would otherwise fail the attempt that is
  // running now.
  if (entry.phase !== "implementing" || entry.currentImplementationTabId !== report.reportedBy) return;
  failRunningAttempt(entry);
  entry.blockedReport = report;
  entry.failureReason = `Blocked by impl: ${[report.reason, report.suggestedResolution].filter(Boolean).join(" — ")}`;
  return spawnRevisionAgent(run, entry);
}

/**
 * Starts an agent that judges the task, with the best of the models for the attempts. After too many rounds,
 * the user decides instead.
 */
export async function spawnRevisionAgent(run: Run, entry: DagTaskEntry): Promise<void> {
  // The verdicts `retry`, `fix_tests` and `update_task` each add a round. The user's own retry or
  // edit sets the count back to 0.
  if (entry.refinementRounds >= MOST_REFINEMENTS)
    return run.park(
      entry,
      "human_review",
      failingTests(entry) ??
        `Auto-escalated to human after ${entry.refinementRounds} refinement rounds (max ${MOST_REFINEMENTS})`,
    );
  // Set before the first wait, because `wait` publishes the entry: the views would otherwise show
  // the previous round's verdict and chat.
  entry.phase = "revision_in_progress";
  entry.revisionVerdict = undefined;
  entry.revisionTabId = undefined;
  // Only the last model of the ladder is tried. If it is null, the planning chat's model takes
  // over, not a lower step.
  const model = run.chats.ladder().at(-1) ?? (await run.wait(run.chats.planModel()));
  if (!model) return run.park(entry, "failed", "No model preset available for revision agent");
  const chatId = await run.openChild(entry, "revision", model);
  if (!chatId) return run.park(entry, "failed", "Failed to create revision agent tab");
  entry.revisionTabId = chatId;
  run.send(
    chatId,
    buildRevisionPrompt(entry, run.taskOf(entry), run.session.tasks),
    "Revision agent send failed",
  );
}

const MOST_NAMED = 3;

/** Describes the failing tests for the user. Some test scripts don't report names. */
function failingTests({ implementationAttempts }: DagTaskEntry): string | undefined {
  const result = implementationAttempts.at(-1)?.testResult;
  // Also covers a run that found no tests, 0 of 0, where there is nothing to name.
  if (!result || result.passed >= result.total) return undefined;
  const { passed, total, perTestResults = [] } = result;
  const count = total - passed;
  const failing = perTestResults.filter(({ status }) => status === "FAIL").map(({ name }) => name);
  // With 2 of 7 passed and five names reported, the text is "5 of 7 tests fail: a, b, c, …".
  const names = failing.length > MOST_NAMED ? [...failing.slice(0, MOST_NAMED), "…"] : failing;
  const what = `${count} of ${total} tests ${count === 1 ? "fails" : "fail"}`;
  return names.length ? `${what}: ${names.join(", ")}` : what;
}

/** The agent's turn ended without a verdict: a verdict would already have changed the task's phase. */
export function onRevisionComplete(run: Run, entry: DagTaskEntry): void {
  run.park(
    entry,
    "human_review",
    failingTests(entry) ?? "Revision agent completed without submitting a verdict. Escalating to human.",
  );
}

export async function applyRevisionVerdict(
  run: Run,
  entry: DagTaskEntry,
  verdict: RevisionVerdict,
): Promise<void> {
  // In any other phase, another agent is already working on the task.
  if (entry.phase !== "revision_in_progress" && entry.phase !== "human_review") return;
  // `human_review` is let through above because the user's split and prerequisite actions also
  // arrive here as verdicts.
  entry.revisionVerdict = verdict;
  switch (verdict.type) {
    case "retry":
    case "fix_tests":
      entry.refinementRounds++;
      // Hints are added to the description itself, so those of several rounds pile up there.
      if (verdict.type === "retry" && verdict.hints)
        entry.description += `\n\n## ${TASK_ADDITIONS.reviewer}\n${verdict.hints}`;
      return implementAnew(run, entry);
    case "update_task":
      entry.refinementRounds++;
      // Replaces the whole text, including hints from earlier rounds. The task then begins anew
      // instead of only getting another attempt.
      entry.description = verdict.newDescription;
      return beginAnew(entry);
    case "split_task":
      return handleSplitTask(run, entry, verdict.newTasks);
    case "add_prerequisite":
      return handleAddPrerequisite(run, entry, verdict.newTask);
    case "plan_issue":
      return run.park(entry, "human_review", `Plan issue: ${verdict.issue}`);
    case "escalate_to_human":
      return run.park(entry, "human_review", `Escalated to human: ${verdict.diagnosis}`);
  }
}
