/*
 * Sorts the fields of a host event into calls of the handlers that a request's caller has set. The
 * setters and the readers share one object, which holds at most one handler for each name, and a
 * handler that isn't set is skipped. Tool events go to the onToolEvent callback given at creation
 * instead. The last rate limit wait is remembered between events, since a countdown brings only
 * the time that remains.
 */
import type { LLMResponseEvent, RateLimitSnapshot, ToolPayload } from "../../../../contract";
import type { ToolEvent } from "../../../chat";
import { LogCategory, logger } from "../../../core";
import type { LLMRequestOptions, LLMStreamHandle } from "./types";

type HandlerNames = Exclude<keyof LLMStreamHandle, "onDelta" | "onError" | "response" | "stopHandler">;
type Handlers = { [Name in HandlerNames]?: Parameters<LLMStreamHandle[Name]>[0] };

/**
 * A field counts as soon as it isn't undefined, so even a false or empty value makes the text
 * before it go first.
 */
const FOLLOW_TEXT = [
  "rateLimitWait",
  "transientRetry",
  "textGoesOn",
  "textTakenBack",
  "toolCallStart",
  "toolCallArgUpdate",
  "toolCall",
  "toolDelta",
  "toolResult",
  "toolCallDiscard",
  "userInjectionApplied",
] as const;

/** Whether the text before an event must be passed on before the event itself. */
export const followsText = (event: LLMResponseEvent): boolean =>
  FOLLOW_TEXT.some((field) => event[field] !== undefined);

/** Reads the host's events and calls their handlers, without waiting for them. */
export function createEventReader(onToolEvent: LLMRequestOptions["onToolEvent"]) {
  const handlers: Handlers = {};
  let rateLimit: RateLimitSnapshot | undefined;

  const tell = (type: ToolEvent["type"], payload: ToolPayload): void => onToolEvent?.({ type, payload });

  function tellActivity(type: "call" | "delta" | "result", payload: ToolPayload | undefined): void {
    if (!payload) return;
    // A call is passed on even as a placeholder, while placeholder deltas and results are dropped.
    if (type !== "call" && payload.isPlaceholder === true) {
      logger.debug(LogCategory.CHAT, "Suppressed placeholder {} of {}", type, payload.name);
      return;
    }
    tell(type, payload);
  }

  // A receipt without ids calls the handler with no argument. An array is passed on only if every
  // entry is a string, which an empty array also meets. Anything else is logged and ignored.
  function readReceipt(ids: unknown): void {
    if (ids === undefined) handlers.onUserInjectionApplied?.();
    else if (Array.isArray(ids) && ids.every((one) => typeof one === "string"))
      handlers.onUserInjectionApplied?.(ids);
    else logger.warn(LogCategory.CHAT, "Ignored malformed injection receipt");
  }

  const setter =
    <Name extends HandlerNames>(name: Name) =>
    (handler: NonNullable<Handlers[Name]>): void => {
      handlers[name] = handler;
    };

  return {
    handlers,
    readWaits: ({ rateLimitWait, transientRetry, rateLimitCountdown }: LLMResponseEvent): void => {
      if (rateLimitWait) {
        // If the host doesn't say what remains, the whole wait does: a retryIn of 20 gives a
        // remaining of 20.
        const { retryIn, remaining = retryIn, attempt, maxAttempts } = rateLimitWait;
        rateLimit = { retryIn, remaining, attempt, maxAttempts };
        handlers.onRateLimitWait?.(rateLimit, false);
      }
      if (transientRetry) {
        const { retryInMs, ...retry } = transientRetry;
        // Milliseconds become whole seconds, rounded up and at least 1: 1200 gives 2, and 0 gives
        // 1.
        handlers.onTransientRetry?.({ ...retry, retryIn: Math.max(1, Math.ceil(retryInMs / 1000)) });
      }
      // A countdown that comes before any wait has nothing to update and is ignored.
      if (rateLimitCountdown && rateLimit) {
        rateLimit = { ...rateLimit, remaining: rateLimitCountdown.remaining };
        handlers.onRateLimitWait?.(rateLimit, true);
      }
    },

    readActivity: (event: LLMResponseEvent): void => {
      // One event can carry several fields. They are told in the order below, so a call comes
      // before a result in the same event.
      const { toolCallStart, toolCallDiscard, toolCallArgUpdate, contextCompacting, toolResultsEvicted } =
        event;
      if (event.contextSummarised) handlers.onContextSummarised?.(event.contextSummarised);
      if (event.textTakenBack) handlers.onTextTakenBack?.(event.textTakenBack);
      if (event.textGoesOn !== undefined) handlers.onTextGoesOn?.(event.textGoesOn);
      if (toolCallStart) tell("start", toolCallStart);
      if (contextCompacting !== undefined) handlers.onContextCompacting?.(contextCompacting);
      if (toolResultsEvicted) handlers.onToolResultsEvicted?.(toolResultsEvicted);
      if (toolCallDiscard) {
        handlers.onToolCallDiscard?.(toolCallDiscard);
        tell("discard", { ...toolCallDiscard });
      }
      if (event.userInjectionApplied) readReceipt(event.appliedInjectionIds);
      if (toolCallArgUpdate) tell("arg_update", { ...toolCallArgUpdate });
      tellActivity("call", event.toolCall);
      tellActivity("delta", event.toolDelta);
      tellActivity("result", event.toolResult);
    },

    setters: {
      onRateLimitWait: setter("onRateLimitWait"),
      onTransientRetry: setter("onTransientRetry"),
      onPromptSize: setter("onPromptSize"),
      onContextCompacting: (handler) => {
        handlers.onContextCompacting = handler;
        // Removes only this handler, so a late removal doesn't take away one that was set after
        // it.
        return () => {
          if (handlers.onContextCompacting === handler) handlers.onContextCompacting = undefined;
        };
      },
      onContextSummarised: setter("onContextSummarised"),
      onTextGoesOn: setter("onTextGoesOn"),
      onTextTakenBack: setter("onTextTakenBack"),
      onToolResultsEvicted: setter("onToolResultsEvicted"),
      onToolCallDiscard: setter("onToolCallDiscard"),
      onUserInjectionApplied: setter("onUserInjectionApplied"),
    } satisfies Pick<LLMStreamHandle, HandlerNames>,
  };
}
