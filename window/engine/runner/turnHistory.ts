import type { ProviderMessage } from "../../../contract";
import { chatStore } from "../../chat";
import { openRequestIds, PromptBuilder } from "../../context";
import type { TurnCall } from "./turnCall";

/** The chat with all that the turn has written so far, as the next request sends it. */
export function buildTurnHistory(call: TurnCall): Promise<ProviderMessage[]> {
  const { _messagesBySession, getBranchSelections } = chatStore.getState();
  const messages = _messagesBySession.get(call.chatId) ?? [];
  return PromptBuilder.buildChatHistory(
    messages,
    getBranchSelections(call.chatId),
    call.config.projectDir,
    call.chatId,
    undefined,
    { activeAssistantMessageId: call.replyId, requestIds: openRequestIds(messages, call.replyId) },
  );
}
