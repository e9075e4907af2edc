import type { LLMResponseEvent, ProviderMessage, RequestUsage } from "../../../../contract";
import { LogCategory, logger } from "../../../core";
import { createDeltaBatches } from "./deltaBatches";
import { createErrorReplay } from "./errorReplay";
import { createEventReader, followsText } from "./eventReader";
import { extractFilePathsFromText } from "./filePathsInText";
import { listenToResponse } from "./responseListener";
import type { AbortReason, LLMRequestOptions, LLMResult, LLMStreamHandle } from "./types";

/** How long to wait for the host to end a stopped request. It usually takes only moments. */
const END_WAIT_MS = 3000;

interface StreamOptions extends Omit<LLMRequestOptions, "messages"> {
  id: string;
  messages: ProviderMessage[];
}

/** Follows a request from before it's sent until it has ended, then removes its listeners and timers. */
export function createStream(options: StreamOptions) {
  const { id, abortSignal } = options;
  const errors = createErrorReplay();
  const batches = createDeltaBatches();
  const reader = createEventReader(options.onToolEvent);
  let text = "";
  let reasoning = "";
  let isAborting = false;
  let isComplete = false;
  let endTimer: ReturnType<typeof setTimeout> | undefined;
  let resolveResponse: (result: LLMResult) => void;
  const response = new Promise<LLMResult>((resolve) => {
    resolveResponse = resolve;
  });

  const stopListening = listenToResponse(id, receive);
  const onAbortSignal = () => abort({ code: "ABORTED" });
  abortSignal?.addEventListener("abort", onAbortSignal);

  function letGo(): void {
    isComplete = true;
    stopListening();
    abortSignal?.removeEventListener("abort", onAbortSignal);
    clearTimeout(endTimer);
  }

  function complete(reason?: AbortReason, usage?: RequestUsage): void {
    if (isComplete) return;
    letGo();
    if (reason) errors.report(reason);
    resolveResponse({ text, reasoning, ...usage });
  }

  function tellHostToStop(): void {
    window.hostAPI.abortLLMRequest(id).catch((error) => {
      logger.warn(LogCategory.CHAT, "Could not tell the host to stop LLM request {}: {}", id, String(error));
    });
  }

  /** Stops the request. The reason is only reported if the host doesn't end it. A stop by the user has no reason. */
  function abort(reason?: AbortReason): void {
    if (isAborting || isComplete) return;
    isAborting = true;
    batches.drop();
    tellHostToStop();
    endTimer = setTimeout(() => complete(reason), END_WAIT_MS);
  }

  function receive(event: LLMResponseEvent): void {
    if (event.id !== id || isComplete) return;
    const { delta, usageUpdate, usage } = event;
    if (isAborting && !event.done && !event.error) {
      // Tools that ran before the host received the stop have done their work, so their calls are still reported.
      const { toolCall, toolResult } = event;
      return reader.readActivity({ id, toolCall, toolResult });
    }
    if (delta) {
      if (delta.type === "content") text += delta.text;
      if (delta.type === "reasoning") reasoning += delta.text;
      batches.add(delta);
    }
    if (followsText(event)) void batches.flush();
    reader.readWaits(event);
    reader.readActivity(event);
    if (usageUpdate) reader.handlers.onPromptSize?.(usageUpdate.current_prompt_tokens);
    if (event.error) void fail(event.error, usage);
    else if (event.done) void finish(usage);
  }

  async function fail(error: NonNullable<LLMResponseEvent["error"]>, usage?: RequestUsage): Promise<void> {
    const shown = typeof error === "string" ? error : JSON.stringify(error);
    logger.error(LogCategory.CHAT, `Error in LLM response: ${shown}`);
    await batches.flush();
    if (!isComplete) errors.report(error);
    complete(undefined, usage);
  }

  async function finish(usage?: RequestUsage): Promise<void> {
    logger.info(LogCategory.CHAT, "LLM request {} answered {} characters", id, text.length);
    await batches.flush();
    complete(undefined, usage);
    const { handleFileRequest, messages } = options;
    const paths = handleFileRequest ? extractFilePathsFromText(text) : [];
    if (paths.length === 0) return;
    try {
      await handleFileRequest?.(paths, messages, text);
    } catch (error) {
      logger.error(LogCategory.CHAT, "Error in handleFileRequest callback: {}", String(error));
    }
  }

  const handle: LLMStreamHandle = {
    ...reader.setters,
    onDelta: batches.setConsumer,
    onError: errors.listen,
    response: () => response,
    stopHandler: () => abort(),
  };

  return {
    handle,
    complete,
    /** removes the listeners of a request that couldn't be sent; its response never resolves */
    dispose: (): void => {
      letGo();
      void batches.flush();
    },
  };
}
