import { type ModelPreset, type TransientRetry, tellsOfFullWindow } from "../../../contract";
import { startAwakeTimer } from "../../../contract/awakeTimer";
import { linkedAbort, pause } from "../../async/linkedAbort";
import { type CallModel, ModelCallError, type ModelMessage, type ModelTool } from "../../models/modelCall";
import { Answer } from "./answer";
import type { Emit } from "./events";
import { failureText, isRateLimit, passingTrouble } from "./providerFailure";

export interface Question {
  callModel: CallModel;
  preset: ModelPreset;
  messages: ModelMessage[];
  tools: ModelTool[];
  emit: Emit;
  signal: AbortSignal;
  /**
   * whether to retry more often; set if giving up would lose work that the agent has already done, or if no user is
   * there to start it again
   */
  isPatient: boolean;
  /** how many answers in a row were interrupted before this request; each of them counts as a failed try */
  brokenOff: number;
  /** called with every answer to add up the costs; the provider charges for interrupted answers too */
  count(answer: Answer): void;
}

/** A failure that ends the agent's run. Vantre's window recognises the kind of failure by the message. */
export class RunFailure extends Error {}

/** The server refused the prompt as too long, before it answered anything. The tool loop then shortens it. */
export class PromptTooLong extends RunFailure {}

const MOST_RATE_LIMIT_TRIES = 8;
const LONGEST_RATE_LIMIT_MS = 5 * 60_000;
const RATE_LIMIT_MS = 5000;
/** How often a request is tried if `isPatient` isn't set, by kind of failure. */
const MOST_TRIES: Record<TransientRetry["kind"], number> = {
  overloaded: 7,
  loading: 7,
  serverError: 3,
  timedOut: 2,
  connection: 2,
  silent: 2,
};
/** How often a request is tried if `isPatient` is set. All tries together take about a minute. */
const MOST_PATIENT_TRIES = 7;
const OFFLINE = /\b(EAI_AGAIN|ENETDOWN|ENETUNREACH)\b/;
/**
 * These errors mean that either the network is down or the server's address is wrong. If the server has answered
 * before, the address is right, so the network must be down.
 */
const NOT_FOUND = /\b(ENOTFOUND|EHOSTUNREACH)\b/;
const answeringServers = new Set<string>();
const RETRY_MS = 1000;
const LONGEST_RETRY_MS = 60_000;
const SILENCE_MS = 10 * 60_000;
/** The user is told when the model has sent nothing for this long. */
const LONG_SILENCE_MS = 60_000;

/**
 * Sends a request to the model and returns its answer. After a temporary failure, the request is sent again.
 *
 * The returned answer has no `reason` if it was interrupted or if the user stopped the run.
 */
export async function askModel(question: Question): Promise<Answer> {
  const { emit, signal } = question;
  let emptyOnce = false;
  /** Rate limits and other failures are counted separately, since a busy provider may return both. */
  const tries = { limit: question.brokenOff, trouble: question.brokenOff };
  for (;;) {
    const answer = new Answer(emit);
    try {
      await readAnswer(question, answer).finally(() => question.count(answer));
      if (signal.aborted) return answer;
      refuseOddEnd(answer);
      if (!answer.isEmpty || emptyOnce || answer.reason !== "stop") return answer;
      emptyOnce = true;
    } catch (error) {
      if (signal.aborted) return answer;
      if (!(error instanceof ModelCallError)) throw error;
      answer.breakOff();
      const tried = ++tries[isRateLimit(error) ? "limit" : "trouble"];
      const delay = retryDelay(error, tried, question, answer);
      if (!delay) {
        const isTooLong = !answer.isShown && tellsOfFullWindow(error.message);
        throw new (isTooLong ? PromptTooLong : RunFailure)(failureText(error, tried), { cause: error });
      }
      if (delay.kind) {
        const { kind, ms, maxAttempts } = delay;
        emit({ transientRetry: { attempt: tried + 1, maxAttempts, kind, retryInMs: ms } });
        await pause(ms, signal).catch(() => {});
      } else await waitForRateLimit(delay.ms, tried + 1, question).catch(() => {});
      if (signal.aborted || answer.isShown) return answer;
    }
  }

  async function readAnswer({ callModel, preset, messages, tools }: Question, answer: Answer): Promise<void> {
    const call = linkedAbort(signal);
    const late = new ModelCallError(`The request timed out: no output for ${SILENCE_MS / 60_000} minutes.`, {
      passing: "silent",
    });
    const silences = [
      startAwakeTimer(LONG_SILENCE_MS, () =>
        emit({ transientRetry: { kind: "silent", attempt: 1, maxAttempts: 1, retryInMs: 0 } }),
      ),
      startAwakeTimer(SILENCE_MS, () => call.abort(late)),
    ];
    try {
      for await (const part of callModel({ preset, messages, tools, signal: call.signal })) {
        for (const silence of silences) silence.refresh();
        answeringServers.add(preset.apiEndpoint);
        if (part.type === "protocol-found") {
          preset.apiCompatibility = part.apiCompatibility;
          emit({
            modelCompatibilityDetected: {
              providerId: preset.provider_id,
              modelId: preset.model_id,
              apiCompatibility: part.apiCompatibility,
            },
          });
        } else answer.take(part);
      }
      if (call.signal.aborted && !signal.aborted) throw late;
      if (answer.reason === undefined && !signal.aborted)
        throw new ModelCallError("premature close: the answer has no end", { connectionLost: true });
    } finally {
      for (const silence of silences) silence.stop();
      call.release();
    }
  }
}

const USUAL_ENDS = new Set(["stop", "tool-calls", "length", "content-filter"]);

const BROKEN_END = /error|abort|insufficient|sensitive|malformed/i;
const DECLINED = /sensitive/i;

/** Throws if the answer ended for an unusual reason that makes it useless. */
function refuseOddEnd({ reason, calls, text }: Answer): void {
  if (!reason || USUAL_ENDS.has(reason) || calls.length || (text && !BROKEN_END.test(reason))) return;
  const passing = DECLINED.test(reason) ? undefined : "connection";
  throw new ModelCallError(`Provider finish_reason: ${reason}`, { passing });
}

/** How long to wait before the next try. `kind` is the kind of failure; after a rate limit it's undefined. */
type Delay = { ms: number } & ({ kind?: undefined } | { kind: TransientRetry["kind"]; maxAttempts: number });

function retryDelay(
  error: ModelCallError,
  tries: number,
  { preset, isPatient }: Question,
  { isShown }: Answer,
): Delay | undefined {
  if (isRateLimit(error)) {
    const ms = error.details.retryAfterMs ?? Math.min(60_000, RATE_LIMIT_MS * 2 ** (tries - 1));
    return tries < MOST_RATE_LIMIT_TRIES && ms <= LONGEST_RATE_LIMIT_MS ? { ms } : undefined;
  }
  const kind = passingTrouble(error);
  const ms = error.details.retryAfterMs ?? RETRY_MS * 2 ** (tries - 1);
  if (!kind) return undefined;
  const { message, details } = error;
  const isOffline =
    OFFLINE.test(message) || (NOT_FOUND.test(message) && answeringServers.has(preset.apiEndpoint));
  const takesTime = !details.isUnclear && (isPatient || isShown || (kind === "connection" && isOffline));
  const maxAttempts = takesTime && kind !== "silent" ? MOST_PATIENT_TRIES : MOST_TRIES[kind];
  return tries < maxAttempts && ms <= LONGEST_RETRY_MS ? { kind, maxAttempts, ms } : undefined;
}

async function waitForRateLimit(ms: number, attempt: number, { emit, signal }: Question): Promise<void> {
  const until = performance.now() + ms;
  const left = () => Math.max(0, Math.ceil((until - performance.now()) / 1000));
  emit({
    rateLimitWait: { retryIn: left(), remaining: left(), attempt, maxAttempts: MOST_RATE_LIMIT_TRIES },
  });
  while (left() > 0) {
    await pause(Math.min(1000, until - performance.now()), signal);
    emit({ rateLimitCountdown: { remaining: left() } });
  }
}
