import type { SavedTabState } from "../../../contract";
import { listPaneLeafIds, type PaneLayout, withoutPane } from "../../core";
import { isEphemeralChat, requestedChatIds } from "../persistence/ephemeralChats";
import { withGroup } from "./groupActions";
import { paneOf } from "./tabKinds";
import type { ClosedTabEntry, Tab, TabStoreState } from "./types";

export type { SavedTabState } from "../../../contract";

/** Chats whose tabs are never saved, and stay open when the layout is loaded again. */
export const excludedFromRestoreChatIds = new Set<string>();

/** Chats that exist only in this window aren't saved, since the next window couldn't load them. */
const isNeverSaved = ({ id, type }: Tab, projectPath: string | null): boolean =>
  type === "chat" &&
  ((isEphemeralChat(projectPath ?? "", id) && !requestedChatIds.has(id)) ||
    excludedFromRestoreChatIds.has(id));

export function buildSavedTabState(state: TabStoreState, layout: PaneLayout): SavedTabState {
  const saved = state.tabs.filter((tab) => !isNeverSaved(tab, state.currentPath));
  // A pane without saved tabs is left out, since it would be empty after a restart.
  const isIn = (paneId: string) => (tab: Tab) => paneOf(tab) === paneId;
  const { rootPane, activePaneId } = listPaneLeafIds(layout.rootPane)
    .filter((id) => state.tabs.some(isIn(id)) && !saved.some(isIn(id)))
    .reduce(withoutPane, layout);
  const isActiveSaved = saved.some(({ id }) => id === state.activeTabId);
  return {
    tabs: saved,
    activeTabId: isActiveSaved ? state.activeTabId : (saved[0]?.id ?? null),
    groups: state.tabGroups.filter(({ id }) => saved.some(({ groupId }) => groupId === id)),
    dockedBrowserTabs: state.dockedBrowserTabs,
    activeTabIdByPane: Object.fromEntries(
      Object.entries(state.activeTabIdByPane).map(([paneId, id]) => [
        paneId,
        id && excludedFromRestoreChatIds.has(id) ? null : id,
      ]),
    ),
    paneTree: rootPane,
    activePaneId,
    closedTabStack: state.closedTabStack.flatMap((entry) => lastingEntry(entry) ?? []),
  };
}

function lastingEntry(entry: ClosedTabEntry): ClosedTabEntry | undefined {
  if (entry.kind === "tab") return entry.wasEphemeral ? undefined : entry;
  const { ephemeralTabIds, ...lasting } = entry;
  if (!ephemeralTabIds) return entry;
  const tabs = entry.tabs.filter(({ id }) => !ephemeralTabIds.includes(id));
  return tabs.length > 0 ? { ...lasting, tabs } : undefined;
}

/** Reads a saved layout. Groups without tabs are removed, and tabs whose group doesn't exist become ungrouped. */
export function readSavedTabState(saved: Partial<SavedTabState>) {
  const savedTabs = saved.tabs ?? [];
  const tabGroups = (saved.groups ?? []).filter(({ id }) => savedTabs.some(({ groupId }) => groupId === id));
  const tabs = savedTabs.map((tab) => ({
    ...(tabGroups.some(({ id }) => id === tab.groupId) ? tab : withGroup(tab, null)),
    isActive: true,
  }));
  return {
    tabGroups,
    activeTabId: saved.activeTabId ?? null,
    activeTabIdByPane: saved.activeTabIdByPane ?? { root: null },
    closedTabStack: readClosedTabs(saved.closedTabStack ?? []),
    // Where every page was undocked, the record is empty, and they stay undocked.
    ...(saved.dockedBrowserTabs
      ? { tabs, dockedBrowserTabs: saved.dockedBrowserTabs }
      : rebuildDocking(tabs)),
  };
}

/**
 * Finds chats that a pane showed and that were too new for a saved tab. The user may have begun to write in one right
 * before the window was closed.
 */
export const listNewChatsShown = ({
  tabs,
  activeTabIdByPane,
}: Pick<SavedTabState, "tabs" | "activeTabIdByPane">): { id: string; paneId: string }[] =>
  Object.entries(activeTabIdByPane).flatMap(([paneId, id]) =>
    id && !tabs.some((tab) => tab.id === id) ? { id, paneId } : [],
  );

/** Earlier versions stored only the tabs themselves. */
function readClosedTabs(stack: unknown[]): ClosedTabEntry[] {
  return stack.flatMap((stored) => {
    const entry = stored as Partial<ClosedTabEntry> | null;
    if (entry?.kind === "group") return "group" in entry && entry.group?.id ? (entry as ClosedTabEntry) : [];
    const tab = (entry?.kind === "tab" ? (entry as { tab?: Tab }).tab : stored) as Tab | null;
    if (!tab?.id) return [];
    return entry?.kind === "tab" ? (entry as ClosedTabEntry) : { kind: "tab", tab };
  });
}

/**
 * Shows each chat's newest browser tab beside it. A browser tab without a chat joins the first chat of its group, if
 * that chat has none.
 */
function rebuildDocking(tabs: Tab[]): { tabs: Tab[]; dockedBrowserTabs: Record<string, string> } {
  const docked = new Map<string, Tab>();
  const joined = tabs.map((tab) => {
    if (tab.type !== "browser") return tab;
    if (tab.sourceChatId) {
      const current = docked.get(tab.sourceChatId);
      if (!current || (tab.createdAt ?? 0) > (current.createdAt ?? 0)) docked.set(tab.sourceChatId, tab);
      return tab;
    }
    const chat = tab.groupId
      ? tabs.find(({ type, groupId }) => type === "chat" && groupId === tab.groupId)
      : undefined;
    if (!chat || docked.has(chat.id)) return tab;
    docked.set(chat.id, tab);
    return { ...tab, sourceChatId: chat.id };
  });
  const entries = [...docked].map(([chatId, { id }]) => [chatId, id]);
  return { tabs: joined, dockedBrowserTabs: Object.fromEntries(entries) };
}

/** Keeps tabs that were opened while the layout was loading, and tabs that are never saved. */
export function mergeInFlightChatTabs(
  restored: Tab[],
  { tabs, currentPath }: Pick<TabStoreState, "tabs" | "currentPath">,
  knownIds: ReadonlySet<string>,
): Tab[] {
  const restoredIds = new Set(restored.map(({ id }) => id));
  const staying = tabs.filter(
    (tab) => !restoredIds.has(tab.id) && (!knownIds.has(tab.id) || isNeverSaved(tab, currentPath)),
  );
  return staying.length > 0 ? [...restored, ...staying] : restored;
}
