import type { FileMentionContext } from "../../../contract";
import { chatStore, useChatStore } from "../../chat";

const NONE: string[] = [];

/** The files that the user has selected for the chat. Their whole contents are sent with the next message. */
export const selectedFilesOf = (chatId: string): string[] =>
  chatStore.getState().getChatStateBySession(chatId)?.selectedPaths ?? NONE;

export const useSelectedFiles = (chatId: string): string[] =>
  useChatStore((state) => state._stateBySession.get(chatId)?.selectedPaths ?? NONE);

export function selectFiles(chatId: string, files: readonly string[]): void {
  const { getSessionProject, setSelectedPathsForChat } = chatStore.getState();
  const paths = new Set([...selectedFilesOf(chatId), ...files]);
  if (files.length > 0) void setSelectedPathsForChat(getSessionProject(chatId), chatId, paths);
}

/** Selects the files that the message mentions, for a model without tools: it couldn't open them. */
export const selectMentionedFiles = (chatId: string, mentions: readonly FileMentionContext[]): void =>
  selectFiles(
    chatId,
    mentions.filter(({ kind }) => kind === "file").map(({ path }) => path),
  );

export function unselectFiles(chatId: string): void {
  const { getSessionProject, setSelectedPathsForChat } = chatStore.getState();
  if (selectedFilesOf(chatId).length > 0) void setSelectedPathsForChat(getSessionProject(chatId), chatId, []);
}
