/*
 * Passes the host's remote-session events on to the code that mirrors them in this window. Each
 * record first updates the remote session store; then its kind decides whether a message is
 * mirrored, the history reloaded or the tab renamed. That order matters, because the store is
 * asked afterwards whether the turn is this window's own.
 */
import type { SessionEventRecord } from "../../../contract";
import { getCurrentTabStoreActions } from "../../chat";
import { useRemoteSessionStore } from "../../context";
import { LogCategory, logger } from "../../core";
import { hydrateTo, refreshChatListLater, reloadLater } from "./mirroredHistory";
import { mirrorPrompt, mirrorReply } from "./mirroredMessages";
import { openPhoneChat } from "./openPhoneChat";

let isSubscribed = false;

/** Shows what other devices do in this window's chats. Only the first call has an effect. */
export function subscribeRemoteSessionMirror(): void {
  const remote = window.hostAPI?.remoteSession;
  // Without the host's API the flag stays unset, so a later call can still subscribe.
  if (isSubscribed || !remote) return;
  isSubscribed = true;
  remote.onEvent((_event, record) => follow(record));
  remote.onSessionsChanged((_event, { projectPath }) => refreshChatListLater(projectPath, [800, 2500]));
  remote.onOpenChat((_event, request) => {
    const result = openPhoneChat(request);
    logger.info(
      LogCategory.CHAT,
      "[remote-mirror] phone chat {} ({}): {}",
      request.chatId,
      request.reason,
      result,
    );
  });
}

function follow(record: SessionEventRecord): void {
  const { chatId, event } = record;
  const { applyEnvelope } = useRemoteSessionStore.getState();
  applyEnvelope(record);
  // Reads the store on each call, since a state fetched before `applyEnvelope` would be out of
  // date.
  const isOwnTurn = () => useRemoteSessionStore.getState().bySession[chatId]?.isOwnTurn === true;
  switch (event.kind) {
    case "turn-start":
      if (isOwnTurn()) return;
      // Only a missing prompt leads to a reload; an empty one is still mirrored.
      if (event.data.prompt === undefined) reloadLater(chatId, [400, 1600]);
      else mirrorPrompt(chatId, event.data);
      return;
    case "delta":
    case "tool-call":
    case "tool-result":
      return mirrorReply(chatId);
    case "turn-end":
      mirrorReply(chatId, { hasEnded: true });
      return reloadLater(chatId, [500, 2000]);
    case "meta": {
      const { title, historyRevision } = event.data;
      if (title?.trim()) renameTab(chatId, title.trim());
      // Compared with undefined so that revision 0 counts too.
      if (historyRevision !== undefined) void hydrateTo(chatId, historyRevision);
    }
  }
}

function renameTab(chatId: string, title: string): void {
  const tabs = getCurrentTabStoreActions()?.getState();
  // A tab without a `chatId` is matched by its own id.
  const tab = tabs?.tabs.find((candidate) => (candidate.chatId ?? candidate.id) === chatId);
  if (tab && tab.title !== title) tabs?.updateTab(tab.id, { title });
}
