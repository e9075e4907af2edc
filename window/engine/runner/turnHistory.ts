import type { ProviderMessage } from "../../../contract";
import { chatStore } from "../../chat";
import {
  dropOldestUnprotectedMessages,
  type HistoryOptions,
  openRequestIds,
  PromptBuilder,
} from "../../context";
import type { TurnCall } from "./turnCall";

/** The newest messages never leave a request. */
export const KEEP_RECENT = 2;

/** The chat with all that the turn has written so far, as the next request sends it. */
export async function buildTurnHistory(
  call: TurnCall,
  options: HistoryOptions = {},
): Promise<ProviderMessage[]> {
  const history = await buildWholeHistory(call, options);
  return call.droppedMessages > 0
    ? dropOldestUnprotectedMessages(history, call.droppedMessages, { keepRecent: KEEP_RECENT }).messages
    : history;
}

export function buildWholeHistory(call: TurnCall, options: HistoryOptions): Promise<ProviderMessage[]> {
  const { _messagesBySession, getBranchSelections } = chatStore.getState();
  const messages = _messagesBySession.get(call.chatId) ?? [];
  return PromptBuilder.buildChatHistory(
    messages,
    getBranchSelections(call.chatId),
    call.config.projectDir,
    call.chatId,
    undefined,
    {
      activeAssistantMessageId: call.replyId,
      requestIds: openRequestIds(messages, call.replyId),
      ...options,
    },
  );
}
