import type { WorkspaceMode } from "../../../contract";
import { LogCategory, logger } from "../../core";
import { attemptStep } from "../attempt";
import { hostAPI } from "../hostAPI";
import { needs } from "../needs";
import { isSameProjectPath } from "../persistence/projectPath";
import { chatStore } from "../store/chatStore";
import type { TabStore } from "./access";
import { liveTabStores as stores } from "./liveTabStores";
import { makeTabStore } from "./makeTabStore";
import { isMountedKey, type TabStoreKey, tabStoreKeyForPath } from "./mountedKey";

export const MAX_LIVE_TAB_STORES = 12;

const keysOf = (projectPath: string): TabStoreKey[] => [
  tabStoreKeyForPath(projectPath, "code"),
  tabStoreKeyForPath(projectPath, "studio"),
];

/** tells the host whether this window still uses the project */
const holdProject = (projectPath: string, isHeld: boolean): void =>
  void attemptStep(() => hostAPI().holdWindowProject?.(projectPath, isHeld));

const hasStoreOf = (projectPath: string): boolean => keysOf(projectPath).some((key) => stores.has(key));

/** the tab stores of projects in which a chat is generating or a plan is running */
function busyKeys(): Set<TabStoreKey> {
  const { generatingSessionIds, _projectBySession } = chatStore.getState();
  return new Set(
    [..._projectBySession].flatMap(([chatId, projectPath]) =>
      generatingSessionIds.includes(chatId) || needs.isDagChildChat(chatId) ? keysOf(projectPath) : [],
    ),
  );
}

function drop(key: TabStoreKey): void {
  const projectPath = stores.get(key)?.getState().currentPath;
  stores.delete(key);
  if (projectPath && !hasStoreOf(projectPath)) holdProject(projectPath, false);
}

export function acquireTabStore(projectPath: string | null, mode: WorkspaceMode = "code"): TabStore {
  const key = tabStoreKeyForPath(projectPath, mode);
  const known = stores.get(key);
  stores.delete(key);
  const store = known ?? makeTabStore(projectPath, mode);
  stores.set(key, store);
  if (!known) {
    if (projectPath) holdProject(projectPath, true);
    dropUnused(key);
  }
  return store;
}

/**
 * Removes unused stores while there are too many. No tabs are lost: each store saves its tabs whenever they change, and
 * they are loaded again when needed.
 */
function dropUnused(newKey: TabStoreKey): void {
  const busy = busyKeys();
  for (const key of [...stores.keys()]) {
    if (stores.size <= MAX_LIVE_TAB_STORES) return;
    if (key !== newKey && !isMountedKey(key) && !busy.has(key)) drop(key);
  }
}

/** Removes the project's tab stores, except shown and busy ones, so that their tabs are loaded again. */
export function dropTabStore(projectPath: string | null | undefined): boolean {
  if (!projectPath) return false;
  const busy = busyKeys();
  const dropped = keysOf(projectPath).filter((key) => {
    if (!stores.has(key) || isMountedKey(key)) return false;
    if (!busy.has(key)) return true;
    logger.warn(LogCategory.CHAT, `TabStore: Not dropping ${key} — a chat there is mid-turn`);
    return false;
  });
  dropped.forEach(drop);
  return dropped.length > 0;
}

/**
 * Call this when the window no longer shows the project. The project's chats may still be running, so the host is told
 * that the window still uses the project.
 */
export function keepHoldingProject(projectPath: string): void {
  if (hasStoreOf(projectPath)) holdProject(projectPath, true);
}

/** The tab store in which a chat opens new tabs, which is the one of the chat's own project. */
export function storeForSourceChat(
  sourceChatId: string | null | undefined,
  sourceProjectDir: string | null | undefined,
  fallback: TabStore,
): TabStore {
  const projectPath = sourceProjectDir || chatStore.getState()._projectBySession.get(sourceChatId ?? "");
  const { currentPath, workspaceMode } = fallback.getState();
  if (!projectPath || isSameProjectPath(currentPath, projectPath)) return fallback;
  const key = keysOf(projectPath).find((candidate) => stores.has(candidate));
  return (key && stores.get(key)) ?? acquireTabStore(projectPath, workspaceMode);
}

/** Resolves once the store's saved layout has been loaded, and rejects if the host fails. */
export const ensureTabsRestored = (store: TabStore): Promise<void> => store.getState()._restoreTabs();
