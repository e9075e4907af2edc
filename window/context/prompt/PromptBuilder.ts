import { readSelectedFiles } from "./attachments/selectedFiles";
import { buildMessagesArray } from "./buildMessagesArray";
import { buildUserPrompt } from "./buildUserPrompt";
import { createEstimator, getEffectiveChatHistoryForTokenCounting } from "./estimationText";
import { buildChatHistory } from "./history/buildChatHistory";
import { buildSystemPrompt } from "./system/buildSystemPrompt";
import { buildDbTablesString } from "./system/dbTables";
import { getChatTextContent, selectUserVariant } from "./text/messageText";
import { buildChatTitleMessages } from "./utility/chatTitle";
import { buildFileSelectionMessages, buildFileSelectionSystemMessage } from "./utility/fileSelection";
import { buildGroupNameMessages } from "./utility/groupName";
import { buildMermaidFixMessages } from "./utility/mermaidFix";

/** Builds prompts for models, for chats and for small tasks. */
export const PromptBuilder = {
  buildChatHistory,
  buildMessagesArray,
  buildSystemPrompt,
  buildUserPrompt,
  readSelectedFiles,
  buildChatTitleMessages,
  buildGroupNameMessages,
  buildMermaidFixMessages,
  buildFileSelectionMessages,
  buildFileSelectionSystemMessage,
  getEffectiveChatHistoryForTokenCounting,
  createEstimator,
  _selectUserVariant: selectUserVariant,
  _getChatTextContent: getChatTextContent,
  _buildDbTablesString: buildDbTablesString,
};
