/*
 * Pauses a task when the last reply in its chat reports a rate limit, and queues it again after a
 * delay. Pausing stores the phase in pauseInfo, and requeue moves it to resumePhase. The retry
 * count on the entry ends the automatic attempts, and any other outcome sets it back to zero.
 */
import { buildProviderErrorNotice } from "../../context";
import { MOST_AUTO_RETRIES } from "../store/session";
import type { DagTaskEntry } from "./entry";
import type { Run } from "./run";

const USUAL_WAIT_S = 30;
const MARGIN_S = 2;

/** Pauses a task whose child's turn ended on the provider's limit. It's tried again once, then the user decides. */
export function pauseOnRateLimit(run: Run, entry: DagTaskEntry, chatId: string): boolean {
  // A chat without replies gives an empty message, which fails the test below and counts as no
  // limit.
  const { errorMessage = "", rateLimitSnapshot } = run.repliesIn(chatId).at(-1)?.messageData ?? {};
  if (!/\b429\b/.test(errorMessage) || !/rate.?limit|too many requests|quota/i.test(errorMessage)) {
    entry.rateLimitAutoRetryCount = 0;
    return false;
  }
  const notice = buildProviderErrorNotice(errorMessage) || "Rate limit reached.";
  const isSpent = entry.rateLimitAutoRetryCount >= MOST_AUTO_RETRIES;
  // Without a retryIn the delay is (30 + 2) * 1000 = 32000 ms.
  const delay = ((rateLimitSnapshot?.retryIn ?? USUAL_WAIT_S) + MARGIN_S) * 1000;
  // Must be built before the phase changes, or previousPhase would be "paused".
  entry.pauseInfo = {
    kind: "rate_limit",
    message: isSpent ? `${notice} — auto-retry didn't clear the rate limit; retry or skip.` : notice,
    details: { rateLimitSnapshot, childSessionId: chatId },
    previousPhase: entry.phase,
    autoRetryAt: isSpent ? undefined : Date.now() + delay,
  };
  entry.phase = "paused";
  const { pauseInfo } = entry;
  const retry = () => {
    // Compares the object itself, so a timer left from an earlier pause can't end a later one.
    if (entry.pauseInfo !== pauseInfo) return;
    entry.rateLimitAutoRetryCount++;
    requeue(entry);
  };
  if (!isSpent)
    run.autoRetryTimers.set(
      entry.taskId,
      setTimeout(() => run.events.later(retry), delay),
    );
  return true;
}

export function cancelAutoRetry(run: Run, { taskId }: DagTaskEntry): void {
  clearTimeout(run.autoRetryTimers.get(taskId));
  run.autoRetryTimers.delete(taskId);
}

/** The task goes on where it was paused, as soon as a slot is free. */
export function requeue(entry: DagTaskEntry): void {
  entry.resumePhase = entry.pauseInfo?.previousPhase;
  entry.pauseInfo = undefined;
  entry.phase = "queued";
}
