import { useChatStore } from "../../../chat";

export const withReasonPrefix = (prefix: string | undefined, detail: string): string =>
  prefix ? `${prefix}: ${detail}` : detail;

/** the running summaries of each chat */
const running = new Map<string, Set<AbortController>>();

/** Cancels the summaries that are being written for a chat. */
export function stopCompacting(chatId: string): void {
  for (const work of running.get(chatId) ?? []) work.abort();
}

/** Shows the chat as being shortened while the work runs. */
export async function whileCompacting<Result>(
  chatId: string,
  work: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const stop = new AbortController();
  const ofChat = running.get(chatId) ?? new Set();
  running.set(chatId, ofChat.add(stop));
  const { beginContextCompacting, endContextCompacting, updateChatState } = useChatStore.getState();
  beginContextCompacting(chatId);
  updateChatState({ liveLastRoundPromptTokens: null }, chatId);
  try {
    return await work(stop.signal);
  } finally {
    ofChat.delete(stop);
    if (ofChat.size === 0) running.delete(chatId);
    endContextCompacting(chatId);
  }
}
