import type { WorkspaceMode } from "../../../contract";
import { copySharing } from "../history/values";
import type { SelectorStore } from "../selectorStore";
import type { StorePanes } from "./panesOfStore";
import { shownTabOf } from "./shownTab";
import { paneOf } from "./tabKinds";
import type { Tab, TabStoreFields, TabStoreState } from "./types";

/** How the actions of one tab store read and change it. */
export interface TabAccess {
  get(): TabStoreState;
  /**
   * Wakes nobody when nothing differs; equal tabs stay the objects they were. The active tab is always the one that
   * the active pane shows: who names another one takes the user to its pane, whatever else changes.
   */
  write(fields: Partial<Omit<TabStoreFields, "unsavedFiles">>): void;
  findTab(tabId: string | null | undefined): Tab | undefined;
  panes: StorePanes;
  /** of the project that the store was made for */
  projectPath: string | null;
  workspaceMode: WorkspaceMode;
  /** whether the window shows this store's project; others never change the active chat */
  isMounted(): boolean;
}

export function createWrite(
  get: () => TabStoreState,
  set: (fields: Partial<TabStoreState>) => void,
  panes: StorePanes,
): TabAccess["write"] {
  function change(fields: Partial<TabStoreFields>): void {
    const held = get() as unknown as Record<string, unknown>;
    const changed = Object.entries(fields).flatMap(([name, value]) => {
      const shared = copySharing(value, held[name]);
      return shared === held[name] ? [] : [[name, shared]];
    });
    if (changed.length > 0) set(Object.fromEntries(changed));
  }

  return (fields) => {
    const next = { ...get(), ...fields };
    const named = next.tabs.find(({ id }) => id === fields.activeTabId);
    const paneId = named ? paneOf(named) : panes.activeLeafId();
    const activeTabId = (named ?? shownTabOf(next, paneId))?.id ?? null;
    const activeTabIdByPane = { ...next.activeTabIdByPane, [paneId]: activeTabId };
    change({ ...fields, activeTabId, activeTabIdByPane });
    if (named && panes.hasLeaf(paneId)) panes.setActivePane(paneId);
  };
}

export type TabStore = SelectorStore<TabStoreState>;
