import type { PhoneChatOpenRequest } from "../../../contract";
import { chatStore, getCurrentTabStoreActions } from "../../chat";
import { usePaneLayoutStore } from "../../core";
import { usePhoneChatOfferStore } from "./phoneChatOffers";

type Opening = "unavailable" | "other-project" | "already-open" | "opened-active" | "opened-background";

const watched = new Set<string>();

/** Follows the chat until the window closes, whether or not a view shows it. */
export function pinRemoteMirror(chatId: string): void {
  if (watched.has(chatId)) return;
  watched.add(chatId);
  window.hostAPI.remoteSession.watch(chatId);
}

const comparable = (path: string): string => {
  const plain = path.trim().replaceAll("\\", "/");
  return plain.length > 1 ? plain.replace(/\/+$/, "") : plain;
};

/** Opens a tab for a chat that was started on a phone, or offers to if its project isn't open in this window. */
export function openPhoneChat(request: PhoneChatOpenRequest): Opening {
  const { chatId, projectPath, title } = request;
  const tabs = getCurrentTabStoreActions();
  const { offer } = usePhoneChatOfferStore.getState();
  if (!tabs || !chatId || !projectPath) {
    offer(request);
    return "unavailable";
  }
  const { currentPath, tabs: openTabs } = tabs.getState();
  if (!currentPath || comparable(currentPath) !== comparable(projectPath)) {
    offer(request);
    return "other-project";
  }
  pinRemoteMirror(chatId);
  if (openTabs.some((tab) => (tab.chatId ?? tab.id) === chatId)) return "already-open";

  // While any chat is busy, the new tab opens in the background.
  const isActive = chatStore.getState().generatingSessionIds.length === 0;
  const now = Date.now();
  tabs.addTab({
    id: chatId,
    chatId,
    title: title || "Chat",
    type: "chat",
    createdAt: now,
    updatedAt: now,
    isActive,
    paneId: usePaneLayoutStore.getState().activePaneId ?? undefined,
  });
  if (!isActive) return "opened-background";
  tabs.handleSelectTab(chatId, { moveToActivePane: true });
  return "opened-active";
}
