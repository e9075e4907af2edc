import type { ChatMessage, ConversationSnapshot } from "../../../contract";
import { chatStore, isSameProjectPath, peekChatRegistryStore } from "../../chat";
import { useRemoteSessionStore } from "../../context";
import { LogCategory, logger } from "../../core";
import { failureText } from "../stream/readFailure";
import { isMirroredId, mirrorReply } from "./mirroredMessages";
import { createSchedules } from "./schedules";

const MOST_ATTEMPTS = 3;

/** Reads the chat again after a short delay, so that the host has stored the changes made on another device. */
export const reloadLater = createSchedules((chatId) => void reload(chatId));

/** Reads a project's list of chats again after a short delay, if the window uses that list. */
export const refreshChatListLater = createSchedules(
  (projectPath) => void peekChatRegistryStore(projectPath)?.getState().refreshChats(),
);

async function reload(chatId: string): Promise<void> {
  const { getChatStateBySession, _restoreChatMessages } = chatStore.getState();
  const isElsewhere = useRemoteSessionStore.getState().bySession[chatId]?.isActive;
  if (getChatStateBySession(chatId)?.isGenerating && !isElsewhere) return;
  try {
    await _restoreChatMessages(chatId);
    showLiveReply(chatId);
  } catch (error) {
    logger.warn(
      LogCategory.CHAT,
      "[remote-mirror] reload failed for {}: {}",
      chatId,
      failureText(error, "unknown"),
    );
  }
}

/** Shows what other windows have changed while no view here followed the chat. */
export async function catchUp(chatId: string): Promise<void> {
  const { getChatStateBySession, getSessionProject } = chatStore.getState();
  const shown = () => getChatStateBySession(chatId)?.historyRevision;
  const projectPath = getSessionProject(chatId);
  // A chat that isn't loaded yet is being read anyway.
  if (!projectPath || shown() === undefined) return;
  const stored = await window.hostAPI.getConversationHistory(projectPath, chatId).catch(() => null);
  if (stored && stored.revision > (shown() ?? stored.revision)) await reload(chatId);
}

/** Shows the reply that another device's turn is still writing, since the host's history doesn't contain it yet. */
function showLiveReply(chatId: string): void {
  if (useRemoteSessionStore.getState().bySession[chatId]?.isActive) mirrorReply(chatId);
}

/** for each chat that is being fetched, the newest revision of its history that the host has announced */
const wanted = new Map<string, number>();

/** Fetches the chat until it has at least the announced revision. */
export async function hydrateTo(chatId: string, revision: number): Promise<void> {
  const { getChatStateBySession, getSessionProject } = chatStore.getState();
  if ((getChatStateBySession(chatId)?.historyRevision ?? -1) >= revision) return;
  const isRunning = wanted.has(chatId);
  wanted.set(chatId, Math.max(wanted.get(chatId) ?? 0, revision));
  const projectPath = getSessionProject(chatId);
  if (isRunning) return;
  try {
    if (projectPath) await fetchWanted(projectPath, chatId);
  } catch (error) {
    logger.warn(LogCategory.CHAT, "Remote branch hydration failed: {}", failureText(error, "unknown"));
  } finally {
    wanted.delete(chatId);
  }
}

async function fetchWanted(projectPath: string, chatId: string): Promise<void> {
  for (let attempt = 0; attempt < MOST_ATTEMPTS; attempt++) {
    const snapshot = await window.hostAPI.getConversationHistory(projectPath, chatId);
    if (!isSameProjectPath(chatStore.getState().getSessionProject(chatId), projectPath)) return;
    if (snapshot.revision >= (wanted.get(chatId) ?? 0)) return accept(chatId, snapshot);
  }
  throw new Error("CHAT_HISTORY_STALE_REVISION");
}

function accept(chatId: string, snapshot: ConversationSnapshot): void {
  const { getChatStateBySession, acceptConversationSnapshot } = chatStore.getState();
  const path = getChatStateBySession(chatId)?.activeBranchPath ?? [];
  const newest = path.findLast((id) => !isMirroredId(id));
  acceptConversationSnapshot(chatId, snapshot);
  // A message that isn't in the host's history was just written here or deleted, so it doesn't mean another branch.
  const isOnOtherBranch = ({ id }: ChatMessage) => id === newest && !snapshot.activeBranchPath.includes(id);
  if (snapshot.messages.some(isOnOtherBranch)) useRemoteSessionStore.getState().noteBranchMoved(chatId);
  showLiveReply(chatId);
}
