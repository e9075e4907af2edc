import type { PauseInfo } from "../../../contract";
import { isLocalPreset } from "../../catalogue";
import { buildProviderErrorNotice, isConnectionErrorText, statusCodeInText } from "../../context";
import { useGlobalStore } from "../../core";
import { i18n } from "../../i18n";
import { acceptFindings, MOST_AUTO_RETRIES } from "../store/session";
import { type DagTaskEntry, hasActed } from "./entry";
import type { Run } from "./run";

const USUAL_WAIT_S = 30;
const MARGIN_S = 2;
/**
 * The pause between attempts after a lost connection or a provider's own error. The number of attempts has no limit,
 * because an outage can last for hours in which nobody is there to press a button.
 */
const OUTAGE_WAIT_MS = 5 * 60_000;

/**
 * Pauses a task whose agent couldn't work: its chat was stopped or deleted, or its provider returned an error. Another
 * attempt would fail in the same way, or continue what the user has just stopped.
 */
export function pauseOnHalt(run: Run, entry: DagTaskEntry, chatId: string): boolean {
  const halt = haltOf(run, entry, chatId);
  if (entry.phase === "paused") {
    if (halt || !entry.pauseInfo) return true;
    // The user has continued the turn in the agent's chat.
    entry.phase = entry.pauseInfo.previousPhase;
    entry.pauseInfo = undefined;
  }
  if (halt?.kind !== "rate_limit") entry.rateLimitAutoRetryCount = 0;
  if (!halt) return false;
  run.park(entry, "paused", halt.message, { ...halt, previousPhase: entry.phase });
  if (halt.autoRetryAt) retryAt(run, entry, halt.autoRetryAt);
  return true;
}

function haltOf(run: Run, entry: DagTaskEntry, chatId: string): Omit<PauseInfo, "previousPhase"> | undefined {
  const details = { childSessionId: chatId };
  if (!run.hasConversation(chatId))
    return { kind: "stopped", message: "Its agent's chat was deleted.", details };
  const reply = run.repliesIn(chatId).at(-1)?.messageData;
  if (reply?.stopReason === "user_stop")
    return { kind: "stopped", message: "Its agent was stopped in its chat.", details };
  const error = reply?.errorMessage?.trim();
  if (!reply || !error) return undefined;
  const isLocal = isLocalPreset(run.chats.modelOf(chatId), useGlobalStore.getState().providers);
  const notice = buildProviderErrorNotice(error, { isLocal });
  if (/\b429\b/.test(error) && /rate.?limit|too many requests|quota/i.test(error)) {
    const message = notice || "Rate limit reached.";
    const { rateLimitSnapshot } = reply;
    const delay = ((rateLimitSnapshot?.retryIn ?? USUAL_WAIT_S) + MARGIN_S) * 1000;
    const limit = { kind: "rate_limit" as const, details: { rateLimitSnapshot, ...details } };
    return entry.rateLimitAutoRetryCount >= MOST_AUTO_RETRIES
      ? { ...limit, message: `${message} — auto-retry didn't clear the rate limit; retry or skip.` }
      : { ...limit, message, autoRetryAt: Date.now() + delay };
  }
  const isLost = isConnectionErrorText(error);
  // If the agent did something before another error, its work is tested as usual.
  if (!isLost && hasActed(reply)) return undefined;
  const isOutage = isLost || Number(statusCodeInText(error)) >= 500;
  const failure = { kind: "provider_error" as const, message: notice || error, details };
  if (!isOutage) return failure;
  const message = `${failure.message} ${i18n.t("chat:missionControl.paused.triesAgain")}`;
  return { ...failure, message, autoRetryAt: Date.now() + OUTAGE_WAIT_MS };
}

function retryAt(run: Run, entry: DagTaskEntry, time: number): void {
  const { pauseInfo } = entry;
  const retry = () => {
    if (entry.pauseInfo !== pauseInfo) return;
    entry.rateLimitAutoRetryCount++;
    requeue(entry);
  };
  run.autoRetryTimers.set(
    entry.taskId,
    setTimeout(() => run.events.later(retry), time - Date.now()),
  );
}

export function cancelAutoRetry(run: Run, { taskId }: DagTaskEntry): void {
  clearTimeout(run.autoRetryTimers.get(taskId));
  run.autoRetryTimers.delete(taskId);
}

/** Queues a paused task, which continues where it was as soon as a slot is free. */
export function requeue(entry: DagTaskEntry): void {
  if (entry.pauseInfo?.kind === "critical_finding") entry.findings = acceptFindings(entry.findings);
  entry.resumePhase = entry.pauseInfo?.previousPhase;
  entry.pauseInfo = undefined;
  entry.failureReason = undefined;
  entry.phase = "queued";
}
