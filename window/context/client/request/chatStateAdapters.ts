/*
 * Turns what a request reports while it runs into changes of one chat's state. Two of the
 * functions return handlers bound to a store and a chat. The third registers its own handler on
 * the stream and returns the function that ends it.
 */
import type { RateLimitSnapshot } from "../../../../contract";
import { type ChatStore, useChatStore } from "../../../chat";
import { logHeapUsage } from "./heapUsage";
import type { LLMStreamHandle } from "./types";

/** Handlers that show a request's progress in the chat's state. */

export const rateLimitWaitToChatState =
  (
    store: Pick<ChatStore, "updateChatState" | "updateAssistantMessageRateLimitSnapshot">,
    chatId: string,
    messageId: string,
  ) =>
  (wait: RateLimitSnapshot, isCountdown: boolean): void => {
    store.updateChatState({ rateLimitWait: wait.remaining > 0 ? wait : null }, chatId);
    // Countdown ticks change only the chat's state. The snapshot goes to the message just for a
    // new wait, and a failure to store it is swallowed.
    if (!isCountdown) store.updateAssistantMessageRateLimitSnapshot(chatId, messageId, wait).catch(() => {});
  };

export const promptSizeToChatState =
  (store: Pick<ChatStore, "updateChatState">, chatId: string) =>
  (tokens: number): void => {
    logHeapUsage(tokens);
    if (tokens > 0)
      store.updateChatState({ liveLastRoundPromptTokens: tokens, lastApiPromptTokens: tokens }, chatId);
  };

/** Lets the chat show when the host is shortening the conversation. The returned function ends this. */
export function trackContextCompacting(
  handle: Partial<Pick<LLMStreamHandle, "onContextCompacting">>,
  chatId: string,
): () => void {
  const { beginContextCompacting, endContextCompacting } = useChatStore.getState();
  let isCompacting = false;
  const show = (isActive: boolean): void => {
    // A repeated signal, or an end without a start, changes nothing, so begin and end calls stay
    // in pairs.
    if (isActive === isCompacting) return;
    isCompacting = isActive;
    if (isActive) beginContextCompacting(chatId);
    else endContextCompacting(chatId);
  };
  const removeHandler = handle.onContextCompacting?.(show);
  return () => {
    removeHandler?.();
    show(false);
  };
}
