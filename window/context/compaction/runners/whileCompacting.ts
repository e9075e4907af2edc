import { useChatStore } from "../../../chat";

export const withReasonPrefix = (prefix: string | undefined, detail: string): string =>
  prefix ? `${prefix}: ${detail}` : detail;

/** Shows the chat as being shortened for as long as the work takes. */
export async function whileCompacting<Result>(chatId: string, work: () => Promise<Result>): Promise<Result> {
  const { beginContextCompacting, endContextCompacting, updateChatState } = useChatStore.getState();
  beginContextCompacting(chatId);
  updateChatState({ liveLastRoundPromptTokens: null }, chatId);
  try {
    return await work();
  } finally {
    endContextCompacting(chatId);
  }
}
