import { chatStore, useChatStore } from "../../chat";

const NONE: string[] = [];

/** The files that the user has ticked for the chat. They go whole with its next message. */
export const selectedFilesOf = (chatId: string): string[] =>
  chatStore.getState().getChatStateBySession(chatId)?.selectedPaths ?? NONE;

export const useSelectedFiles = (chatId: string): string[] =>
  useChatStore((state) => state._stateBySession.get(chatId)?.selectedPaths ?? NONE);

export function unselectFiles(chatId: string): void {
  const { getSessionProject, setSelectedPathsForChat } = chatStore.getState();
  if (selectedFilesOf(chatId).length > 0) void setSelectedPathsForChat(getSessionProject(chatId), chatId, []);
}
