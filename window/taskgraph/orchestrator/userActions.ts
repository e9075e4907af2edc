import type { DagHumanAction, DagPausedAction } from "../../../contract";
import { SKIPPED_BY_USER } from "../store/dagStore";
import { acceptFindings } from "../store/session";
import { beginAnew, type DagTaskEntry, dropAttempts } from "./entry";
import { cancelAutoRetry, requeue } from "./pauses";
import { applyRevisionVerdict, implementAnew } from "./revision";
import type { Run } from "./run";

/** Whether the task waits for a decision that the user can also take in the plan's chat. */
export const awaitsDecision = ({ phase, pauseInfo }: DagTaskEntry): boolean =>
  phase === "human_review" || pauseInfo?.kind === "critical_finding";

export async function applyHumanAction(run: Run, entry: DagTaskEntry, action: DagHumanAction): Promise<void> {
  if (!awaitsDecision(entry)) return;
  if (entry.pauseInfo) {
    // An agent could send this without asking. Only the user may have a task built in spite of a critical finding.
    if (action.type === "retry") return;
    // The decision answers the findings, so they mustn't pause the task again.
    entry.findings = acceptFindings(entry.findings);
    entry.pauseInfo = undefined;
    entry.phase = "human_review";
  }
  const { taskId } = entry;
  switch (action.type) {
    case "skip":
      return skip(run, entry);
    case "retry":
    case "edit":
      entry.refinementRounds = 0;
      entry.revisionVerdict = undefined;
      entry.selfReviewResult = undefined;
      // Without tests an attempt could never pass, so they are written first.
      if (action.type === "retry" && entry.testsReady) return implementAnew(run, entry);
      if (action.type === "edit") entry.description = action.newDescription;
      return beginAnew(entry);
    case "split":
      return applyRevisionVerdict(run, entry, {
        type: "split_task",
        taskId,
        newTasks: action.subtasks,
        reason: "Manual split by user",
      });
    case "add_prerequisite":
      return applyRevisionVerdict(run, entry, {
        type: "add_prerequisite",
        taskId,
        dependentTaskId: taskId,
        newTask: { ...action.newTask, deps: [] },
        reason: "Manual prerequisite added by user",
      });
  }
}

export function applyPausedAction(run: Run, entry: DagTaskEntry, { type }: DagPausedAction): void {
  if (entry.phase !== "paused" && entry.phase !== "failed") return;
  cancelAutoRetry(run, entry);
  entry.rateLimitAutoRetryCount = 0;
  if (type === "skip") skip(run, entry);
  else if (entry.phase === "failed") retryFailedTask(entry);
  else requeue(entry);
}

export function retryFailedTask(entry: DagTaskEntry): void {
  if (entry.phase !== "failed") return;
  dropAttempts(entry);
  entry.phase = "queued";
  entry.discoveryTabId = undefined;
  entry.failureReason = undefined;
  entry.revisionVerdict = undefined;
}

function skip(run: Run, entry: DagTaskEntry): void {
  entry.phase = "skipped";
  entry.failureReason = SKIPPED_BY_USER;
  entry.pauseInfo = undefined;
  run.release(entry);
}
