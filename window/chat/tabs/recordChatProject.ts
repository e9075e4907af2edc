/*
 * Records in the chat store which project a chat belongs to, with a message for `attemptStep` that
 * names the chat.
 */
import { LogCategory } from "../../core";
import { attemptStep } from "../attempt";
import { chatStore } from "../store/chatStore";

export const recordChatProject = (chatId: string, projectPath: string): void =>
  void attemptStep(
    () => chatStore.getState().setSessionProject(chatId, projectPath),
    `TabStore: could not record the project for chat ${chatId}`,
    LogCategory.CHAT,
  );
