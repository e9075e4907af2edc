/*
 * Sends a prompt to the summarising model and returns the answer as plain text without its
 * thinking. The size of the prompt is checked once, then up to three attempts share one time
 * budget, with a growing pause between them. Each attempt starts a request, lets
 * awaitCompactionResponse watch it, and then turns reported errors, cut-off answers and empty
 * answers into exceptions. The error's own flag or its message text decides whether the loop goes
 * on.
 */
import { type ModelPreset, type ProviderMessage, stripThinkTags } from "../../../../contract";
import { halveTokenBudget } from "../../../catalogue";
import { startLLMRequest } from "../../client/request/startLLMRequest";
import { jsonText } from "../../tools/jsonText";
import type { OnProgress } from "../types";
import {
  awaitCompactionResponse,
  COMPACTION_TOTAL_BUDGET_MS,
  CompactionStallError,
  overBudgetError,
  stoppedError,
} from "./awaitCompactionResponse";
import { assertSummarizerFit, type SummarizerPath } from "./summarizerFit";

const MOST_ATTEMPTS = 3;
const CUT_SHORT = new Set(["length", "max_tokens"]);

const PASSING_STATUS = /408|500|502|503|504|524/;
const PASSING_TROUBLE =
  /ETIMEDOUT|ECONNRESET|ECONNABORTED|ECONNREFUSED|ENOTFOUND|ENETUNREACH|EHOSTUNREACH|EAI_AGAIN|EPIPE|socket hang up|fetch failed|network error|premature close|terminated|ERR_NETWORK|ERR_INTERNET_DISCONNECTED|ERR_CONNECTION/i;

/**
 * Stall errors carry their own verdict: silence is retried, while a stop or a spent budget is
 * final. Other errors are judged by their text, so "socket hang up" is retried and "Error 400 no"
 * isn't.
 */
function isRetryableCompactionError(error: unknown): boolean {
  if (error instanceof CompactionStallError) return error.retryable;
  const message = error instanceof Error ? error.message : String(error);
  return PASSING_STATUS.test(message) || PASSING_TROUBLE.test(message);
}

export interface SummaryRequest {
  prompt: string;
  systemPrompt: string;
  preset: ModelPreset;
  path: SummarizerPath;
  budget?: number;
  onProgress?: OnProgress;
  signal?: AbortSignal;
}

/** Requests a summary. Temporary errors, such as a lost connection, are retried within the summary's time limit. */
export async function callCompactionModel(request: SummaryRequest): Promise<string> {
  const { prompt, systemPrompt, preset, path, budget, onProgress, signal } = request;
  const startedAt = Date.now();
  onProgress?.("Calling compaction model...");
  const messages: ProviderMessage[] = [
    { role: "system", content: systemPrompt },
    { role: "user", content: prompt },
  ];
  // This stands outside the loop, so a prompt that doesn't fit fails before a request is sent and
  // is never retried.
  assertSummarizerFit(path, messages, preset, budget);
  // A copy is changed, so the caller's preset keeps its limit, and retries don't halve the value
  // again.
  const modelPreset = { ...preset, max_completion_tokens: halveTokenBudget(preset.max_completion_tokens) };
  for (let attempt = 1; ; attempt++) {
    // Earlier attempts and pauses use up the same budget. Two attempts that stay silent for 120 s,
    // with pauses of 2 s and 4 s, leave 54 s for the third.
    const remaining = COMPACTION_TOTAL_BUDGET_MS - (Date.now() - startedAt);
    if (remaining <= 0) throw overBudgetError();
    try {
      return await askOnce(modelPreset, messages, remaining, signal);
    } catch (error) {
      if (attempt === MOST_ATTEMPTS || !isRetryableCompactionError(error)) throw error;
      onProgress?.(`Compaction failed — retrying (attempt ${attempt + 1}/${MOST_ATTEMPTS})...`);
      // The pause is 2 s after the first failure and 4 s after the second. An abort ends it early,
      // and the next attempt then stops before it sends anything.
      await new Promise((resolve) => {
        setTimeout(resolve, 2 ** attempt * 1000);
        signal?.addEventListener("abort", resolve, { once: true });
      });
    }
  }
}

async function askOnce(
  modelPreset: ModelPreset,
  messages: ProviderMessage[],
  maxMs: number,
  signal: AbortSignal | undefined,
): Promise<string> {
  if (signal?.aborted) throw stoppedError();
  const handle = await startLLMRequest({ modelPreset, messages, disableTools: true });
  // The error is wrapped in an object, so that even a reported undefined counts as an error. It is
  // checked after the wait because the response can still resolve after an error was reported.
  let reported: { error: unknown } | undefined;
  const { text, finish_reason } = await awaitCompactionResponse(handle, {
    maxMs,
    signal,
    onError: (error) => {
      reported = { error };
    },
  });
  if (reported) throw toError(reported.error);
  // A summary that was cut off would lose the information at its end.
  if (CUT_SHORT.has(finish_reason?.toLowerCase() ?? ""))
    throw new Error(`Compaction summary truncated by provider (finish_reason=${finish_reason})`);
  const summary = stripThinkTags(text);
  // An answer that holds only thinking is empty once the think tags are gone. This message matches
  // no retry pattern, so the failure is final.
  if (!summary.trim()) throw new Error("Invalid or empty response from compaction model");
  return summary;
}

/**
 * Keeps the readable text of an error that isn't an Error object, since the retry check works on
 * that text. A non-empty message property is preferred to the JSON form.
 */
function toError(error: unknown): Error {
  if (error instanceof Error) return error;
  const { message } = (typeof error === "object" && error) as { message?: unknown };
  return new Error(
    typeof error === "string" ? error : typeof message === "string" && message ? message : jsonText(error),
  );
}
