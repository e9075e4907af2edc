/*
 * Waits for one streamed model answer under three limits: the time until the first output, the
 * silence between outputs, and the total time. A limit that runs out and an abort signal take the
 * same path, which stops the request and rejects with a CompactionStallError. Its retryable flag
 * tells the caller whether another attempt makes sense. The first outcome settles the wait, and
 * later ones are ignored.
 */
import type { LLMResult, LLMStreamHandle, StreamDelta } from "../../client/request/types";

/** The time limit for all attempts at one summary together. */
export const COMPACTION_TOTAL_BUDGET_MS = 300_000;
const FIRST_OUTPUT_MS = 120_000;
const IDLE_MS = 60_000;

/** Thrown when a summary takes too long or was stopped. */
export class CompactionStallError extends Error {
  override name = "CompactionStallError";
  constructor(
    message: string,
    readonly retryable: boolean,
  ) {
    super(message);
  }
}

const OVER_BUDGET = `Compaction exceeded total budget of ${COMPACTION_TOTAL_BUDGET_MS / 1000}s`;
export const overBudgetError = (more = ""): CompactionStallError =>
  new CompactionStallError(OVER_BUDGET + more, false);

export const stoppedError = (): CompactionStallError =>
  new CompactionStallError("Compaction was stopped", false);

interface Watch {
  maxMs: number;
  signal?: AbortSignal;
  ttftMs?: number;
  idleMs?: number;
  onDelta?(deltas: StreamDelta[]): void;
  onError?(error: unknown): void;
}

/** Waits for the answer, and stops a request that sends nothing any more. The user couldn't see that it hangs. */
export function awaitCompactionResponse(
  handle: LLMStreamHandle,
  { maxMs, signal, ttftMs = FIRST_OUTPUT_MS, idleMs = IDLE_MS, onDelta, onError }: Watch,
): Promise<LLMResult> {
  const startedAt = Date.now();
  const elapsed = () => Math.floor((Date.now() - startedAt) / 1000);
  let hasOutput = false;
  let stallTimer: ReturnType<typeof setTimeout> | undefined;
  let totalTimer: ReturnType<typeof setTimeout> | undefined;

  return new Promise<LLMResult>((resolve, reject) => {
    let isOver = false;
    // Returns true only on the first call, so an answer after a timeout, or a timeout after an
    // answer, changes nothing.
    const end = (): boolean => {
      const isFirst = !isOver;
      isOver = true;
      clearTimeout(stallTimer);
      clearTimeout(totalTimer);
      return isFirst;
    };
    const fail = (error: CompactionStallError): void => {
      if (!end()) return;
      try {
        handle.stopHandler();
      } catch {
        // The wait ends even if the request can't be stopped.
      }
      reject(error);
    };
    // Restarts the silence timer. By default the limit is 120 s until the first delta and 60 s
    // after it. The check of isOver keeps a late delta from starting a timer that nobody would
    // clear.
    const expectOutput = (): void => {
      clearTimeout(stallTimer);
      if (isOver) return;
      const limit = hasOutput ? idleMs : ttftMs;
      const what = `Compaction stalled: no output for ${limit / 1000}s`;
      stallTimer = setTimeout(
        () => fail(new CompactionStallError(`${what} (elapsed ${elapsed()}s)`, true)),
        limit,
      );
    };

    handle.onDelta((deltas) => {
      hasOutput = true;
      expectOutput();
      return onDelta?.(deltas);
    });
    handle.onError((error) => onError?.(error));
    // A rate limit wait restarts the timer but doesn't count as output, so the longer first limit
    // still applies if no delta has come.
    handle.onRateLimitWait(expectOutput);
    if (maxMs <= 0) return fail(overBudgetError());
    // A signal that is already aborted fires no further event, so the listener below would miss
    // it.
    if (signal?.aborted) return fail(stoppedError());
    signal?.addEventListener("abort", () => fail(stoppedError()), { once: true });
    totalTimer = setTimeout(() => fail(overBudgetError(` (elapsed ${elapsed()}s)`)), maxMs);
    expectOutput();
    handle.response().then(
      (result) => {
        if (end()) resolve(result);
      },
      (error) => {
        if (end()) reject(error);
      },
    );
  });
}
