import { type DagPhase, type DagTask, isTerminalSuccessStatus } from "../../../contract";
import { discoveryPromptOf, spawnDiscoveryChild } from "./discovery";
import { createTaskEntry, type DagTaskEntry, failRunningAttempt } from "./entry";
import { implementationPromptOf, spawnImplementationChild } from "./implementation";
import { buildDiscoveryResumePrompt } from "./prompts/discoveryTexts";
import { buildImplementationResumePrompt } from "./prompts/implementationTexts";
import { spawnRevisionAgent, startDiscoverySelfReview } from "./revision";
import type { Run } from "./run";

/** These wait for the user or for another task, and go on waiting. */
const KEPT: DagPhase[] = ["human_review", "pending"];

/** Takes over what an earlier run of the plan has left; with a new plan there is nothing to do. */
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

async function takeOver(run: Run, entry: DagTaskEntry, { phase, pauseInfo }: DagTask): Promise<void> {
  const { discoveryTabId, currentImplementationTabId } = entry;
  const resumeTab = currentImplementationTabId ?? discoveryTabId;
  const isKept = KEPT.includes(entry.phase);
  if (!isKept && !(resumeTab && run.chats.hasTab(resumeTab))) {
    failRunningAttempt(entry);
    Object.assign(entry, {
      phase: "queued",
      discoveryTabId: undefined,
      currentImplementationTabId: undefined,
    });
    Object.assign(entry, { pauseInfo: undefined, testsReady: false });
    return;
  }
  const adopted = await Promise.all([
    !discoveryTabId || run.adoptChild(entry, "discovery", discoveryTabId),
    !currentImplementationTabId || run.adoptChild(entry, "implementation", currentImplementationTabId),
  ]);
  if (isKept) return;
  if (adopted.includes(false)) return run.fail(entry, "The task's chats could not be taken over");
  const usual = currentImplementationTabId ? "implementing" : "discovery_in_progress";
  entry.resumePhase = pauseInfo?.previousPhase ?? (phase === "implementation_ready" ? phase : usual);
  entry.pauseInfo = undefined;
  entry.phase = "queued";
}

/** Starts a task that has got a slot: where it was interrupted, or at its beginning. */
export async function startOrResume(run: Run, entry: DagTaskEntry): Promise<void> {
  const { resumePhase, discoveryTabId, currentImplementationTabId: implementationTabId } = entry;
  entry.resumePhase = undefined;
  const hasConversation = (chatId: string) => run.chats.messagesOf(chatId).length > 0;
  if (resumePhase === "revision_in_progress") return spawnRevisionAgent(run, entry);
  if (resumePhase === "discovery_self_review") return startDiscoverySelfReview(run, entry);
  if (resumePhase === "implementation_ready") return spawnImplementationChild(run, entry);
  if (resumePhase === "implementing" && implementationTabId) {
    entry.phase = resumePhase;
    const text = hasConversation(implementationTabId)
      ? buildImplementationResumePrompt(entry.testScript)
      : implementationPromptOf(run, entry);
    return run.send(implementationTabId, text, "Implementation send failed");
  }
  if (!resumePhase || !discoveryTabId) return spawnDiscoveryChild(run, entry);
  entry.phase = "discovery_in_progress";
  const text = hasConversation(discoveryTabId)
    ? buildDiscoveryResumePrompt(entry.taskId)
    : discoveryPromptOf(run, entry);
  run.send(discoveryTabId, text, "Discovery send failed");
}
