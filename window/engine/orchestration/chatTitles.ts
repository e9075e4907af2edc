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

/** the first words after which this window has named each chat; they change when the user edits the message */
const namedAfter = new Map<string, string>();

/** In a chat with more messages from the user than this, no title is asked for, since the model may fail each time. */
const MOST_MESSAGES = 5;

/**
 * Marks the chat as just used. Returns whether it still needs a title. A chat that is named after its first words needs
 * one, since the window may have been closed or reloaded before an earlier turn had found a title.
 */
export function noteChatInUse(projectPath: string, chatId: string): boolean {
  const { getChat, touchChat, upsertChats } = getChatRegistryStore(projectPath).getState();
  const chat = getChat(chatId);
  const now = Date.now();
  if (chat) touchChat(chatId);
  else upsertChats([{ id: chatId, title: DEFAULT_CHAT_TITLE, createdAt: now, updatedAt: now }]);
  const title = chat?.title.trim();
  const branch = branchOf(chatId);
  // Without a reply, no earlier turn can have named the chat, so somebody chose this title.
  const mayLackTitle =
    branch.some(isAssistantMessage) && branch.filter(isUserMessage).length <= MOST_MESSAGES;
  const words = firstWordsOf(chatId);
  return (
    isDefaultChatTitle(title) ||
    (mayLackTitle && title === placeholderFor(words)) ||
    (namedAfter.get(chatId) ?? words) !== words
  );
}

/** Names a chat after an attached file, when the message has no text for a title. */
export const nameAfterFile = (chatId: string, name: string, projectPath: string): void =>
  void getChatRegistryStore(projectPath).getState().proposeTitle(chatId, name);

const LONGEST_PLACEHOLDER = 40;

const placeholderFor = (words: string): string =>
  cleanGeneratedTitle(withMentionLabels(words), { maxLength: LONGEST_PLACEHOLDER });

/** Names the chat after the user's words until a model has found a title. */
export function nameAfterWords(chatId: string, words: string, projectPath: string): string {
  const title = placeholderFor(words);
  if (namedAfter.get(chatId) !== words) titledChats.delete(chatId);
  namedAfter.set(chatId, words);
  const { getChat, proposeTitle } = getChatRegistryStore(projectPath).getState();
  if (title && getChat(chatId)?.title !== title) void proposeTitle(chatId, title);
  return title;
}

/** the chats for which an agent is finding or has found a title, which may be the same as the first words */
const titledChats = new Set<string>();

/** Lets an agent find a title and rename the chat, in the background. */
export function launchTitleGeneration(
  chatId: string,
  userPrompt: string,
  projectPath: string,
  placeholder: string,
): void {
  if (titledChats.has(chatId)) return;
  titledChats.add(chatId);
  void agentRegistry
    .get("TitleGenerationAgent")
    ?.run(
      { userPrompt: withMentionLabels(userPrompt), sessionId: chatId, placeholder },
      { sessionId: chatId, projectPath },
    )
    .then((result) => {
      if (result.status !== "failed") return;
      titledChats.delete(chatId);
      logger.warn(LogCategory.CHAT, "[OrchestrationService] Title generation failed: {}", result.error);
    });
}
