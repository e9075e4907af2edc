/*
 * Runs a turn's request: it builds the prompt, registers and sends the request, tries again after
 * some failures and closes the reply. The `TurnCall` made by `open` carries the state that the
 * later steps share, above all the failure and whether the turn was stopped. Failures after that
 * point are kept on the call and thrown only once the reply is ended and the request cleaned up.
 */
import { chatStore, streamRegistry } from "../../chat";
import type { LLMResult } from "../../context";
import { i18n } from "../../i18n";
import { failureText } from "../stream/readFailure";
import { failUnfinishedAnswer } from "./failUnfinishedAnswer";
import { retryLostConnection, retryWithoutImages } from "./resendRequest";
import { clearWaits, sendRequest } from "./sendRequest";
import { TurnCall } from "./turnCall";
import type { LoopConfig, LoopRequest, LoopResult } from "./types";

/**
 * Creates the function that runs a turn from its prompt to the finished reply. It throws if the turn failed; the
 * reply and the chat then show the error. For a stopped turn, it returns the answer so far.
 */
export const createLoop =
  (config: LoopConfig) =>
  async (request: LoopRequest): Promise<LoopResult> => {
    // Stays outside the `try`: if this fails, `open` has already ended the reply, and there is no
    // call to clean up.
    const call = await open(config, request);
    try {
      await sendRequest(call, call.preset);
      // The failure is checked before each attempt, so the second is skipped if the first
      // succeeded.
      for (const resend of config.isSingleRequest ? [] : [retryWithoutImages, retryLostConnection])
        if (call.failure && !call.isStopped) await resend(call);
      // A custom processor checks the answer itself.
      if (!call.failure && !call.isStopped && !config.createProcessor) await failUnfinishedAnswer(call);
    } catch (error) {
      // Recorded instead of thrown, so that the reply is still ended below.
      call.fail(error);
    }
    // Read once, so that a stop during `endReply` can't make the reply and the result disagree.
    const { isStopped } = call;
    await endReply(call, isStopped);
    cleanUp(call);
    if (call.failure && !isStopped) throw toError(call.failure.error);
    return { requestId: call.requestId, messageId: request.messageId, response: call.result ?? NO_ANSWER };
  };

const toError = (error: unknown): Error =>
  error instanceof Error ? error : new Error(failureText(error, "Unknown error"));

const NO_ANSWER: LLMResult = { text: "", reasoning: "" };

async function open(config: LoopConfig, request: LoopRequest): Promise<TurnCall> {
  const { sessionId, messageId } = request;
  const { finalizeAssistantMessage } = chatStore.getState();
  try {
    const messages = await config.promptBuilder(request);
    const preset = config.getModelPreset();
    if (!preset) throw new Error(`[${config.name}] No model preset configured`);
    const call = new TurnCall(config, request, preset, messages);
    // Registered only after the prompt is built, so a failed preparation leaves no entry behind.
    streamRegistry.register({ requestId: call.requestId, sessionId, messageId, preset });
    return call;
  } catch (error) {
    const stopContext = { error: failureText(error, i18n.t("chat:errors.notPrepared")) };
    await finalizeAssistantMessage(sessionId, messageId, { stopReason: "error", stopContext });
    throw error;
  }
}

async function endReply(call: TurnCall, isStopped: boolean): Promise<void> {
  const { processor, failure } = call;
  const stats = call.usage.statsWith(call.result);
  // A reply that already shows an error keeps it. Otherwise a stop counts before a failure.
  if (call.replyData?.stopReason === "error") processor.dispose();
  else if (isStopped) await processor.onAbort(stats);
  else if (failure) await processor.onError(explain(call, failure.error), stats);
  else await processor.onComplete(stats);
}

function explain({ config }: TurnCall, error: unknown): unknown {
  const text = failureText(error, "");
  const explained = config.explainFailure?.(text) ?? text;
  // Without a better explanation the original error object is passed on, not just its text.
  return explained === text ? error : new Error(explained);
}

function cleanUp(call: TurnCall): void {
  const { chatId, requestId, failure } = call;
  clearWaits(chatId);
  chatStore.getState().updateChatState({ liveLastRoundPromptTokens: null }, chatId);
  // A stopped turn without a failure counts as completed.
  streamRegistry.update(requestId, { status: failure ? "failed" : "completed" });
}
