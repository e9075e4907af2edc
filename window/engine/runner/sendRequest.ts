/*
 * Runs one model request of a turn: starts it, subscribes to its events, registers it so that it
 * can be cancelled, and keeps its result or failure on the call. Writes to the reply go through
 * the delivery queue, while flags such as `hasActed` are set as soon as an event arrives. An error
 * in starting or answering doesn't reject the promise but lands in `call.failure`, which the
 * caller has to check.
 */
import type { ModelPreset } from "../../../contract";
import { chatStore, streamRegistry, type ToolEvent } from "../../chat";
import {
  keepRunSummary,
  type LLMStreamHandle,
  promptSizeToChatState,
  rateLimitWaitToChatState,
  releaseUnappliedSteers,
  startLLMRequest,
  steerableStreamMeta,
  takeAppliedInjections,
  trackContextCompacting,
} from "../../context";
import { failureText } from "../stream/readFailure";
import { splitReply } from "./splitReply";
import type { TurnCall } from "./turnCall";

/**
 * Sends the turn's request and writes the answer into the reply until the request has ended. Does nothing if the turn
 * was stopped.
 */
export async function sendRequest(call: TurnCall, modelPreset: ModelPreset): Promise<void> {
  if (call.isStopped) return;
  const { requestId, delivery, messages } = call;
  // Forgets the error of an earlier attempt, or a successful retry would still look failed.
  call.failure = undefined;
  const onToolEvent = (event: ToolEvent) => {
    clearWaits(call.chatId);
    // A mere announcement ("start") doesn't count. Once a call is made, sending the request again
    // could repeat its effects.
    call.hasActed ||= event.type === "call";
    // `call.processor` is read when the queued step runs, not when the event arrives. After
    // `splitReply` has exchanged the processor, later events thus go to the new reply.
    delivery.push(() => call.processor.onToolEvent(event));
  };
  try {
    const handle = await startLLMRequest({ ...payloadOf(call), modelPreset, messages, onToolEvent });
    const stopFollowing = follow(call, handle);
    const responsePromise = handle.response();
    streamRegistry.update(requestId, {
      cancel: handle.stopHandler,
      responsePromise,
      meta: {
        ...streamRegistry.get(requestId)?.meta,
        ...(!call.config.isSingleRequest && steerableStreamMeta(call.chatId)),
      },
    });
    // A stop that came while the request was starting found no `cancel` of this handle in the
    // registry, so it is made up for here.
    if (call.isStopped) handle.stopHandler();
    const result = await responsePromise;
    stopFollowing();
    call.result = result;
    call.usage.add(result);
  } catch (error) {
    // Keeps the error that `onError` reported first, if the response rejects as well.
    call.failure ??= { error };
  }
  // Between two requests the turn accepts no messages from the user, since no model would receive them.
  const meta = streamRegistry.get(requestId)?.meta;
  streamRegistry.update(requestId, { meta: { ...meta, acceptsUserInjections: false } });
  releaseUnappliedSteers(requestId);
  // Queued writes can outlast the response. Waiting for them keeps a retry or the end of the turn
  // from overtaking them.
  await delivery.settled();
}

/**
 * Optional flags become real booleans here. Task graph tools need an explicit `mayPlan` and no
 * studio brief: with `mayPlan` undefined, `disableDAGTools` is true.
 */
function payloadOf(call: TurnCall) {
  const { config, request, requestId, chatId, replyId } = call;
  const { preparationToken, fileEditingAllowed, permissionMode, studioBrief } = request.additionalContext;
  return {
    requestId,
    chatId,
    assistantMsgId: replyId,
    projectDir: config.projectDir,
    toolContext: request.toolContext,
    benchmarkMode: request.benchmarkMode,
    disableTools: request.disableTools,
    disableDAGTools: !request.mayPlan || studioBrief === true,
    fileEditingAllowed: fileEditingAllowed === true,
    studioBrief: studioBrief === true,
    permissionMode,
    preparationToken,
  };
}

/** Handles the request's events. Returns a function that marks the chat as no longer being shortened. */
function follow(call: TurnCall, handle: LLMStreamHandle): () => void {
  const { chatId, replyId, requestId, delivery } = call;
  const store = chatStore.getState();
  handle.onDelta((deltas) => {
    clearWaits(chatId);
    call.hasActed = true;
    delivery.push(() => {
      for (const delta of deltas) call.processor.onDelta(delta);
    });
  });
  handle.onError((error) => {
    clearWaits(chatId);
    call.failure ??= { error };
  });
  handle.onRateLimitWait(rateLimitWaitToChatState(store, chatId, replyId));
  handle.onTransientRetry((retry) => {
    // The two kinds of wait replace each other, so the chat shows one at a time.
    store.updateChatState({ rateLimitWait: null, transientRetryWait: { ...retry } }, chatId);
  });
  handle.onTextGoesOn((isSameText) => delivery.push(() => call.processor.goOn(isSameText)));
  handle.onTextTakenBack((end) => delivery.push(() => call.processor.takeBack(end)));
  handle.onPromptSize(promptSizeToChatState(store, chatId));
  // Not queued, and a failure is only logged: the answer goes on without this mark.
  handle.onToolResultsEvicted(({ toolCallIds }) => {
    store
      .markToolResultsEvicted(chatId, call.replyId, toolCallIds)
      .catch((error) => call.log(`markToolResultsEvicted failed: ${failureText(error, "unknown")}`));
  });
  handle.onUserInjectionApplied((injectionIds) => {
    const taken = takeAppliedInjections(requestId, injectionIds);
    if (taken.length === 0) return;
    // The model has now received a new message, so sending the old `messages` again would lose it.
    call.hasActed = true;
    delivery.push(() => splitReply(call, taken));
  });
  handle.onContextSummarised((summary) =>
    delivery.push(async () => {
      // The text so far has to be in the reply before the summary is kept. Both happen in one
      // queued step, so no other delivery comes between them.
      await call.processor.flushPartial();
      await keepRunSummary(chatId, call.config.projectDir, summary);
    }),
  );
  return trackContextCompacting(handle, chatId);
}

export function clearWaits(chatId: string): void {
  const { getChatStateBySession, updateChatState } = chatStore.getState();
  // This runs for each batch of deltas, so the state is checked first and the store is updated
  // only if a wait is shown.
  const state = getChatStateBySession(chatId);
  if (state?.rateLimitWait || state?.transientRetryWait)
    updateChatState({ rateLimitWait: null, transientRetryWait: null }, chatId);
}
