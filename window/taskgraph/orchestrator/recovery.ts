import { type DagTask, isTerminalSuccessStatus } from "../../../contract";
import { spawnDiscoveryChild } from "./discovery";
import { createTaskEntry, type DagTaskEntry } from "./entry";
import { spawnImplementationChild } from "./implementation";
import { buildDiscoveryResumePrompt } from "./prompts/discoveryTexts";
import { buildImplementationResumePrompt } from "./prompts/implementationTexts";
import { spawnRevisionAgent, startDiscoverySelfReview } from "./revision";
import type { Run } from "./run";

/**
 * Whether a task keeps waiting after a restart, for the user or another task. Only a rate limit or a lost connection
 * may have ended by itself.
 */
const isKept = ({ phase, pauseInfo }: DagTaskEntry): boolean =>
  phase === "human_review" ||
  phase === "pending" ||
  (phase === "paused" && pauseInfo?.kind !== "rate_limit" && !pauseInfo?.autoRetryAt);

/** Restores the tasks that an earlier run of the plan has started. A new plan has none. */
export async function recover(run: Run): Promise<void> {
  const unfinished: DagTaskEntry[] = [];
  const unreleased: DagTaskEntry[] = [];
  for (const task of run.session.tasks.values()) {
    if (!task.phase) continue;
    const entry = createTaskEntry(task, task.phase);
    run.entries.set(task.id, entry);
    if (task.phase !== "completed" && task.phase !== "skipped") {
      if (task.phase !== "superseded" && task.phase !== "failed") unfinished.push(entry);
    } else if (!isTerminalSuccessStatus(task.status)) unreleased.push(entry);
  }
  for (const entry of unreleased) run.release(entry);
  await Promise.all(unfinished.map((entry) => takeOver(run, entry, run.taskOf(entry))));
}

/** Reconnects a task with its chats, which are in the history even if their tabs are closed. */
async function takeOver(run: Run, entry: DagTaskEntry, { phase, pauseInfo }: DagTask): Promise<void> {
  const { discoveryTabId, currentImplementationTabId } = entry;
  const adopted = await Promise.all([
    !discoveryTabId || run.adoptChild(entry, "discovery", discoveryTabId),
    !currentImplementationTabId || run.adoptChild(entry, "implementation", currentImplementationTabId),
  ]);
  if (isKept(entry)) return;
  if (adopted.includes(false)) return run.park(entry, "failed", "The task's chats could not be taken over");
  const usual = currentImplementationTabId ? "implementing" : "discovery_in_progress";
  entry.resumePhase = pauseInfo?.previousPhase ?? (phase === "implementation_ready" ? phase : usual);
  entry.pauseInfo = undefined;
  entry.phase = "queued";
}

/** Starts a task in a free slot: where it was interrupted, or from the beginning. */
export async function startOrResume(run: Run, entry: DagTaskEntry): Promise<void> {
  const { resumePhase, discoveryTabId, currentImplementationTabId: implementationTabId } = entry;
  entry.resumePhase = undefined;
  if (resumePhase === "revision_in_progress") return spawnRevisionAgent(run, entry);
  if (resumePhase === "discovery_self_review") return startDiscoverySelfReview(run, entry);
  if (resumePhase === "implementing" && run.hasConversation(implementationTabId)) {
    entry.phase = resumePhase;
    const text = buildImplementationResumePrompt(entry.testScript);
    return run.send(implementationTabId, text, "Implementation send failed");
  }
  if (resumePhase === "implementing" || resumePhase === "implementation_ready")
    return spawnImplementationChild(run, entry);
  if (!resumePhase || !run.hasConversation(discoveryTabId)) return spawnDiscoveryChild(run, entry);
  entry.phase = "discovery_in_progress";
  const text = buildDiscoveryResumePrompt(entry.taskId, run.config.runDirFor(run.taskOf(entry)));
  run.send(discoveryTabId, text, "Discovery send failed");
}
