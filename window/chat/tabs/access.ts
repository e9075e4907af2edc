import type { WorkspaceMode } from "../../../contract";
import { copySharing } from "../history/values";
import type { SelectorStore } from "../selectorStore";
import type { StorePanes } from "./panesOfStore";
import type { Tab, TabStoreFields, TabStoreState } from "./types";

/** How the actions of one tab store read and change it. */
export interface TabAccess {
  get(): TabStoreState;
  /** wakes nobody when nothing differs; equal tabs stay the objects they were */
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
): TabAccess["write"] {
  return (fields) => {
    const held = get() as unknown as Record<string, unknown>;
    const changed = Object.entries(fields).flatMap(([name, value]) => {
      const shared = copySharing(value, held[name]);
      return shared === held[name] ? [] : [[name, shared]];
    });
    if (changed.length > 0) set(Object.fromEntries(changed));
  };
}

export type TabStore = SelectorStore<TabStoreState>;
