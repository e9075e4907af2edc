import {
  cleanGeneratedTitle,
  DEFAULT_CHAT_TITLE,
  getChatRegistryStore,
  isDefaultChatTitle,
  withMentionLabels,
} from "../../chat";
import { LogCategory, logger } from "../../core";
import { agentRegistry } from "../agents/agentRegistry";

/** Marks the chat as just used. Returns whether it still needs a title. */
export function noteChatInUse(projectPath: string, chatId: string): boolean {
  const { getChat, touchChat, upsertChats } = getChatRegistryStore(projectPath).getState();
  const chat = getChat(chatId);
  const now = Date.now();
  if (chat) touchChat(chatId);
  else upsertChats([{ id: chatId, title: DEFAULT_CHAT_TITLE, createdAt: now, updatedAt: now }]);
  return isDefaultChatTitle(chat?.title.trim());
}

/** Names a chat after an attached file, when the message has no text for a title. */
export const nameAfterFile = (chatId: string, name: string, projectPath: string): void =>
  void getChatRegistryStore(projectPath).getState().renameChat(chatId, name);

const LONGEST_PLACEHOLDER = 40;

/** Names the chat after the user's words until the first reply has ended. */
export function nameAfterWords(chatId: string, words: string, projectPath: string): string {
  const title = cleanGeneratedTitle(withMentionLabels(words), { maxLength: LONGEST_PLACEHOLDER });
  if (title) void getChatRegistryStore(projectPath).getState().renameChat(chatId, title);
  return title;
}

/** Lets an agent find a title and rename the chat, in the background. */
export function launchTitleGeneration(
  chatId: string,
  userPrompt: string,
  projectPath: string,
  placeholder: string,
): void {
  void agentRegistry
    .get("TitleGenerationAgent")
    ?.run(
      { userPrompt: withMentionLabels(userPrompt), sessionId: chatId, placeholder },
      { sessionId: chatId, projectPath },
    )
    .then((result) => {
      if (result.status === "failed")
        logger.warn(LogCategory.CHAT, "[OrchestrationService] Title generation failed: {}", result.error);
    });
}
