import {
  chatStore,
  cleanGeneratedTitle,
  DEFAULT_CHAT_TITLE,
  getChatRegistryStore,
  getSentText,
  isAssistantMessage,
  isDefaultChatTitle,
  isUserMessage,
  withMentionLabels,
} from "../../chat";
import { LogCategory, logger } from "../../core";
import { agentRegistry } from "../agents/agentRegistry";

const branchOf = (chatId: string) => chatStore.getState().getBranchMessages(chatId);

/** The user's first message, which a chat is named after. */
export function firstWordsOf(chatId: string): string {
  const first = branchOf(chatId).find(isUserMessage);
  return first ? getSentText(first) : "";
}

const hasFinishedReply = (chatId: string): boolean =>
  branchOf(chatId)
    .filter(isAssistantMessage)
    .some(({ messageData }) => messageData.stopReason === "response_finish" && !messageData.isContinuation);

/**
 * Marks the chat as just used. Returns whether it still needs a title. A chat that is named after its first words needs
 * one until a reply has finished, since the window may have been closed or reloaded during the earlier turns.
 */
export function noteChatInUse(projectPath: string, chatId: string): boolean {
  const { getChat, touchChat, upsertChats } = getChatRegistryStore(projectPath).getState();
  const chat = getChat(chatId);
  const now = Date.now();
  if (chat) touchChat(chatId);
  else upsertChats([{ id: chatId, title: DEFAULT_CHAT_TITLE, createdAt: now, updatedAt: now }]);
  const title = chat?.title.trim();
  return (
    isDefaultChatTitle(title) || (title === placeholderFor(firstWordsOf(chatId)) && !hasFinishedReply(chatId))
  );
}

/** Names a chat after an attached file, when the message has no text for a title. */
export const nameAfterFile = (chatId: string, name: string, projectPath: string): void =>
  void getChatRegistryStore(projectPath).getState().renameChat(chatId, name);

const LONGEST_PLACEHOLDER = 40;

const placeholderFor = (words: string): string =>
  cleanGeneratedTitle(withMentionLabels(words), { maxLength: LONGEST_PLACEHOLDER });

/** Names the chat after the user's words until the first reply has ended. */
export function nameAfterWords(chatId: string, words: string, projectPath: string): string {
  const title = placeholderFor(words);
  if (title) void getChatRegistryStore(projectPath).getState().renameChat(chatId, title);
  return title;
}

/** the chats whose title an agent is looking for */
const chatsInWork = new Set<string>();

/** Lets an agent find a title and rename the chat, in the background. */
export function launchTitleGeneration(
  chatId: string,
  userPrompt: string,
  projectPath: string,
  placeholder: string,
): void {
  if (chatsInWork.has(chatId)) return;
  chatsInWork.add(chatId);
  void agentRegistry
    .get("TitleGenerationAgent")
    ?.run(
      { userPrompt: withMentionLabels(userPrompt), sessionId: chatId, placeholder },
      { sessionId: chatId, projectPath },
    )
    .then((result) => {
      chatsInWork.delete(chatId);
      if (result.status === "failed")
        logger.warn(LogCategory.CHAT, "[OrchestrationService] Title generation failed: {}", result.error);
    });
}
