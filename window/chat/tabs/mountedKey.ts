import type { WorkspaceMode } from "../../../contract";
import { normalizeProjectPath } from "../persistence/projectPath";

/** Identifies the tab store of one project in one workspace mode. */
export type TabStoreKey = `${WorkspaceMode}:${string}`;

export const tabStoreKeyForPath = (
  path: string | null | undefined,
  mode: WorkspaceMode = "code",
): TabStoreKey => `${mode}:${path ? normalizeProjectPath(path) : ""}`;

let mountedKey: TabStoreKey | null = null;

export const setMountedKey = (key: TabStoreKey | null): void => {
  mountedKey = key;
};
export const isMountedKey = (key: TabStoreKey): boolean => key === mountedKey;

/** Whether the window shows this project. Returns true for every project before the first one is shown. */
export const isMountedTabStore = (path: string | null | undefined, mode?: WorkspaceMode): boolean =>
  mountedKey === null || isMountedKey(tabStoreKeyForPath(path, mode));
