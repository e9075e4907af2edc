import type { ChatMessage } from "../../../../contract";
import { useChatStore } from "../../../chat";
import { LogCategory, logger } from "../../../core";
import { estimateMessagesTokens } from "../../budget/messageEstimates";
import { buildChatHistory } from "../../prompt/history/buildChatHistory";
import type { BranchSelections } from "../../prompt/types";

/** The store's own messages: what was built and measured of them before isn't done again. */
export const messagesOfChat = (chatId: string): readonly ChatMessage[] =>
  useChatStore.getState()._messagesBySession.get(chatId) ?? [];

export interface ReclaimEstimate {
  sessionId: string;
  projectPath?: string;
  /** begins the line in the log */
  label: string;
  branchSelections?: BranchSelections;
  logContext?: string;
  activeAssistantMessageId?: string;
}

/** What the chat takes in a prompt now, to compare before and after a summary. */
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
