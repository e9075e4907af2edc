import { type ChatMetadata, ROOT_PANE_ID } from "../../../contract";
import { LogCategory, logger, useGlobalStore } from "../../core";
import { attemptStep } from "../attempt";
import { hostAPI } from "../hostAPI";
import { hasDraft } from "../input/drafts";
import { needs } from "../needs";
import { getChatStorage } from "../persistence/chatStorage";
import { getChatRegistryStore, toChatRecord } from "../registry/chatRegistry";
import { chatStore } from "../store/chatStore";
import { DEFAULT_CHAT_TITLE } from "../titles/chatTitles";
import type { TabAccess } from "./access";
import {
  listNewChatsShown,
  mergeInFlightChatTabs,
  readSavedTabState,
  type SavedTabState,
} from "./layoutRecord";
import { recordChatProject } from "./recordChatProject";
import { chatTabIds, getTabsInPane } from "./tabKinds";
import type { Tab } from "./types";

/** Loads the saved layout, or else opens the chats that the host lists as open, or creates a first chat. */
export async function loadTabs(tabs: TabAccess): Promise<boolean> {
  const { currentPath: projectPath, workspaceMode } = tabs.get();
  const { chatGetTabState } = hostAPI();
  if (!projectPath) {
    logger.warn(LogCategory.CHAT, "TabStore: Cannot load tabs - no current path");
    return false;
  }
  if (!chatGetTabState) {
    logger.error(LogCategory.CHAT, "TabStore: chatGetTabState is not available");
    return false;
  }
  const knownIds = new Set(tabs.get().tabs.map(({ id }) => id));
  try {
    const saved = await chatGetTabState(projectPath, workspaceMode);
    if (tabs.get().currentPath !== projectPath) return false;
    if (saved) await restoreLayout(tabs, projectPath, saved, knownIds);
    else await openListedChats(tabs, projectPath, knownIds);
    return true;
  } catch (error) {
    // open tabs stay open, and the saved layout isn't changed
    logger.error(LogCategory.CHAT, "TabStore: Failed to load tabs {}", String(error));
    return false;
  }
}

async function restoreLayout(
  tabs: TabAccess,
  projectPath: string,
  saved: Partial<SavedTabState>,
  knownIds: ReadonlySet<string>,
): Promise<void> {
  const layout = readSavedTabState(saved);
  // This must come first, since views look for drafts in the chat's project, which may have been renamed.
  for (const chatId of chatTabIds(layout.tabs)) recordChatProject(chatId, projectPath);
  const savedTabs = mergeInFlightChatTabs(layout.tabs, tabs.get(), knownIds);
  tabs.write({ ...layout, tabs: savedTabs, activeTabId: tabInFront(savedTabs, saved) });
  if (saved.paneTree)
    tabs.panes.replace({ rootPane: saved.paneTree, activePaneId: saved.activePaneId || "root" });
  const { activeTabIdByPane: shownFirst } = tabs.get();

  const newChats = listNewChatsShown(layout);
  const openTabs = await withoutLostChats(projectPath, layout.tabs, newChats);
  if (tabs.get().currentPath !== projectPath) return;
  const restoredIds = new Set([...knownIds, ...layout.tabs.map(({ id }) => id)]);
  const list = mergeInFlightChatTabs(openTabs, tabs.get(), restoredIds);
  const isOpen = (id: string | null) => list.some((tab) => tab.id === id);
  const before = tabs.get();
  // A tab that the user selected while the layout was loading stays selected.
  const chosen = Object.entries(before.activeTabIdByPane).filter(([paneId, id]) => id !== shownFirst[paneId]);
  const activeTabIdByPane = { ...layout.activeTabIdByPane, ...Object.fromEntries(chosen) };
  const { activePaneId } = tabs.panes.layout();
  tabs.write({
    tabs: list,
    activeTabId: tabInFront(list, { ...saved, activePaneId, activeTabIdByPane }),
    // A browser page whose chat no longer exists gets its own tab, so that the user can find it.
    dockedBrowserTabs: Object.fromEntries(
      Object.entries(tabs.get().dockedBrowserTabs).filter(([chatId]) => isOpen(chatId)),
    ),
    activeTabIdByPane: Object.fromEntries(
      Object.entries(activeTabIdByPane).map(([paneId, id]) => [paneId, isOpen(id) ? id : null]),
    ),
  });
  tabs.get().reconcilePanes();

  // New chats aren't saved, so a saved layout can be empty.
  if (list.length === 0 && (await createFirstChat(tabs, projectPath, knownIds))) return;

  showActiveChat(tabs, projectPath);
  syncOpenChats(tabs, projectPath);
}

/**
 * The tab that the active pane showed. If that was a new chat, which isn't saved, the saved `activeTabId` is another
 * tab.
 */
function tabInFront(
  list: Tab[],
  { activePaneId, activeTabIdByPane = {}, activeTabId }: Partial<SavedTabState>,
): string | null {
  const paneId = activePaneId || ROOT_PANE_ID;
  const inPane = getTabsInPane(list, paneId);
  const choice = inPane.length > 0 ? inPane : list;
  const shown =
    choice.find(({ id }) => id === activeTabIdByPane[paneId]) ??
    choice.find(({ id }) => id === activeTabId) ??
    choice.find(({ type }) => type === "chat");
  return (shown ?? choice[0])?.id ?? null;
}

/**
 * Removes the tabs of chats that the host no longer has. If the host fails, all tabs stay. New chats get a tab if the
 * user has written something in them.
 */
async function withoutLostChats(
  projectPath: string,
  restored: Tab[],
  newChats: { id: string; paneId: string }[],
): Promise<Tab[]> {
  const chatIds = [...chatTabIds(restored), ...newChats.map(({ id }) => id)];
  let found: ChatMetadata[];
  try {
    found = await getChatStorage(projectPath).fetchChatsByIds(chatIds);
  } catch (error) {
    logger.error(LogCategory.CHAT, "TabStore: could not look up the chats of saved tabs {}", String(error));
    return restored;
  }
  listChats(projectPath, found);
  const foundIds = new Set(found.map(({ id }) => id));
  const isKnown = ({ id, type }: Tab) => type !== "chat" || foundIds.has(id);
  return [...restored.filter(isKnown), ...(await openWritten(projectPath, newChats, found))];
}

/** Opens new chats with a draft. If the host closed before it created the chat, only the draft exists. */
async function openWritten(
  projectPath: string,
  newChats: { id: string; paneId: string }[],
  found: ChatMetadata[],
): Promise<Tab[]> {
  const written: Tab[] = [];
  for (const { id, paneId } of newChats) {
    const chat = found.find((one) => one.id === id);
    if (!chat && !(await hasDraft(projectPath, id))) continue;
    recordChatProject(id, projectPath);
    if (!chat) await getChatStorage(projectPath).createChat(DEFAULT_CHAT_TITLE, id);
    const now = Date.now();
    const { title = DEFAULT_CHAT_TITLE, createdAt = now, updatedAt = now } = chat ?? {};
    written.push({ ...chatTab(id, title, createdAt, updatedAt), paneId });
  }
  return written;
}

function listChats(projectPath: string, chats: ChatMetadata[]): void {
  const registry = getChatRegistryStore(projectPath).getState();
  registry.upsertChats(chats.map(toChatRecord));
  registry.resetPagination();
  void registry.loadNextPage();
}

async function openListedChats(
  tabs: TabAccess,
  projectPath: string,
  knownIds: ReadonlySet<string>,
): Promise<void> {
  const storage = getChatStorage(projectPath);
  const open = await storage.getActiveChats();
  await storage.refreshChatList();
  listChats(projectPath, open);
  if (open.length === 0 && (await createFirstChat(tabs, projectPath, knownIds))) return;

  const chatTabs = open.map(({ id, title, createdAt, updatedAt }) =>
    chatTab(id, title, createdAt, updatedAt),
  );
  const currentId = storage.getCurrentChatId();
  const active = chatTabs.find(({ id }) => id === currentId) ?? chatTabs[0];
  showOnly(tabs, projectPath, chatTabs, active?.id ?? null, knownIds);
}

async function createFirstChat(
  tabs: TabAccess,
  projectPath: string,
  knownIds: ReadonlySet<string>,
): Promise<boolean> {
  tabs.get().setIsWaitingForInitialChat(true);
  try {
    const chatId = await getChatStorage(projectPath).createChat(DEFAULT_CHAT_TITLE);
    recordChatProject(chatId, projectPath);
    const now = Date.now();
    showOnly(tabs, projectPath, [chatTab(chatId, DEFAULT_CHAT_TITLE, now, now)], chatId, knownIds);
    const { lastChosenPermissionMode } = useGlobalStore.getState();
    chatStore.getState().updateChatState({ permissionMode: lastChosenPermissionMode }, chatId);
    return true;
  } catch (error) {
    logger.error(LogCategory.CHAT, "TabStore: Failed to create initial chat {}", String(error));
    return false;
  } finally {
    tabs.get().setIsWaitingForInitialChat(false);
  }
}

const chatTab = (id: string, title: string, createdAt: number, updatedAt: number): Tab => ({
  id,
  title,
  type: "chat",
  createdAt,
  updatedAt,
  isActive: true,
  chatId: id,
});

function showOnly(
  tabs: TabAccess,
  projectPath: string,
  list: Tab[],
  usualTabId: string | null,
  knownIds: ReadonlySet<string>,
): void {
  const merged = mergeInFlightChatTabs(list, tabs.get(), knownIds);
  // If the user has opened a tab meanwhile, it stays the active one.
  const chosen = merged.find(({ id }) => id === tabs.get().activeTabId && !knownIds.has(id));
  const activeTabId = chosen?.id ?? usualTabId;
  tabs.write({ tabs: merged, activeTabId });
  showActiveChat(tabs, projectPath);
  syncOpenChats(tabs, projectPath);
}

/** Makes the active tab's chat the active one, even if the active tab hasn't changed. */
function showActiveChat(tabs: TabAccess, projectPath: string): void {
  if (tabs.isMounted()) void attemptStep(() => chatStore.getState().setCurrentPath(projectPath));
  if (tabs.get().activeTabId !== null) tabs.get()._followActiveTab();
}

/** Informs the stores of messages and file diffs which chats are open. */
export function syncOpenChats(tabs: TabAccess, projectPath: string): void {
  const openChatIds = chatTabIds(tabs.get().tabs);
  void attemptStep(() => chatStore.getState().ensureSessionsSynced(openChatIds, projectPath));
  void attemptStep(() => needs.ensureFileDiffSync(openChatIds, projectPath));
}
