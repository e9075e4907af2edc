import type { ChatMessage } from "../../../../contract";
import { useChatStore } from "../../../chat";
import { LogCategory, logger } from "../../../core";
import { estimateMessagesTokens } from "../../budget/messageEstimates";
import { buildChatHistory } from "../../prompt/history/buildChatHistory";
import type { BranchSelections } from "../../prompt/types";

/** Returns the store's own messages, since sizes and texts are stored for these objects. */
export const messagesOfChat = (chatId: string): readonly ChatMessage[] =>
  useChatStore.getState()._messagesBySession.get(chatId) ?? [];

export interface ReclaimEstimate {
  sessionId: string;
  projectPath?: string;
  /** the beginning of the log line */
  label: string;
  branchSelections?: BranchSelections;
  logContext?: string;
  activeAssistantMessageId?: string;
}

/** Estimates the chat's size in a prompt, so that it can be compared before and after a summary. */
export async function estimateHistoryTokensForReclaim(estimate: ReclaimEstimate): Promise<number | null> {
  const { sessionId, projectPath, label, branchSelections, activeAssistantMessageId } = estimate;
  try {
    const options = { stripToolResults: true, activeAssistantMessageId };
    const history = await buildChatHistory(
      messagesOfChat(sessionId),
      branchSelections,
      projectPath,
      sessionId,
      null,
      options,
    );
    return estimateMessagesTokens(history);
  } catch (error) {
    const message = error instanceof Error ? error.message : String(error);
    const context = estimate.logContext ?? "Intra-turn";
    logger.warn(
      LogCategory.CHAT,
      `[${label}] ${context}: could not estimate intra-turn reclaim (${message})`,
    );
    return null;
  }
}
