import type { SavedTabState } from "../../../contract";
import { listPaneLeafIds, type PaneLayout, withoutPane } from "../../core";
import { isEphemeralChat, requestedChatIds } from "../persistence/ephemeralChats";
import { withGroup } from "./groupActions";
import { paneOf } from "./tabKinds";
import type { ClosedTabEntry, Tab, TabStoreState } from "./types";

export type { SavedTabState } from "../../../contract";

/** Chats whose tabs are never saved and survive a reload of the layout. */
export const excludedFromRestoreChatIds = new Set<string>();

/** Chats that exist only in this window have no place in what the next one reads. */
const isNeverSaved = ({ id, type }: Tab, projectPath: string | null): boolean =>
  type === "chat" &&
  ((isEphemeralChat(projectPath ?? "", id) && !requestedChatIds.has(id)) ||
    excludedFromRestoreChatIds.has(id));

export function buildSavedTabState(state: TabStoreState, layout: PaneLayout): SavedTabState {
  const saved = state.tabs.filter((tab) => !isNeverSaved(tab, state.currentPath));
  // A pane is left out when none of its tabs are saved, since it would come back empty.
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

/** A saved layout as a store can hold it: without groups that have no tabs, or tabs of groups that are gone. */
export function readSavedTabState(saved: Partial<SavedTabState>) {
  const savedTabs = saved.tabs ?? [];
  const tabGroups = (saved.groups ?? []).filter(({ id }) => savedTabs.some(({ groupId }) => groupId === id));
  const tabs = savedTabs.map((tab) => ({
    ...(tabGroups.some(({ id }) => id === tab.groupId) ? tab : withGroup(tab, null)),
    isActive: true,
  }));
  const docking = saved.dockedBrowserTabs ?? {};
  return {
    tabGroups,
    activeTabId: saved.activeTabId ?? null,
    activeTabIdByPane: saved.activeTabIdByPane ?? { root: null },
    closedTabStack: readClosedTabs(saved.closedTabStack ?? []),
    ...(Object.keys(docking).length > 0 ? { tabs, dockedBrowserTabs: docking } : rebuildDocking(tabs)),
  };
}

/**
 * The panes' chats that were too new for a saved tab. A window can go before it has saved one for a chat in which
 * the user has just written.
 */
export const listNewChatsShown = ({
  tabs,
  activeTabIdByPane,
}: Pick<SavedTabState, "tabs" | "activeTabIdByPane">): { id: string; paneId: string }[] =>
  Object.entries(activeTabIdByPane).flatMap(([paneId, id]) =>
    id && !tabs.some((tab) => tab.id === id) ? { id, paneId } : [],
  );

/** Earlier versions kept bare tabs. */
function readClosedTabs(stack: unknown[]): ClosedTabEntry[] {
  return stack.flatMap((stored) => {
    const entry = stored as Partial<ClosedTabEntry> | null;
    if (entry?.kind === "group") return "group" in entry && entry.group?.id ? (entry as ClosedTabEntry) : [];
    const tab = (entry?.kind === "tab" ? (entry as { tab?: Tab }).tab : stored) as Tab | null;
    if (!tab?.id) return [];
    return entry?.kind === "tab" ? (entry as ClosedTabEntry) : { kind: "tab", tab };
  });
}

/** Each chat gets the newest browser tab that it opened; one without a source joins its group's first chat. */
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

/** Tabs that appeared while a layout was loading stay, and so do those that are never saved. */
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

/** The open chats that the user sees, whose messages are needed first. */
export const collectRestoreSessionIds = (
  activeTabId: string | null,
  activeTabIdByPane: Record<string, string | null>,
  openChatIds: ReadonlySet<string>,
): Set<string> =>
  new Set(
    [activeTabId, ...Object.values(activeTabIdByPane)].flatMap((id) => (id && openChatIds.has(id) ? id : [])),
  );
