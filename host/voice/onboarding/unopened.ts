import { rmdir } from "node:fs/promises";
import type { Settings } from "../../settings/openSettings";

const KEY = "unopenedWorkspaces";

export type Unopened = ReturnType<typeof createUnopened>;

/**
 * Notes the project folders that the first talk with a user has made, until they are opened. If the talk breaks off,
 * its folder is removed, since the next talk makes its own.
 */
export function createUnopened(settings: Pick<Settings, "get" | "set">) {
  const folders = new Set<string>();
  // A workspace is made even when the settings can't be written.
  const store = () => settings.set(KEY, [...folders]).catch(() => {});
  const takeBack = (folder: string) => rmdir(folder).catch(() => {});
  const left = settings.get(KEY);
  // Folders that a killed host left behind are removed, if they're empty.
  const isTidy =
    Array.isArray(left) && left.length > 0 ? Promise.all(left.map(takeBack)).then(store) : undefined;
  return {
    /** Has to be called before the folder is made, since the host can end at any moment. */
    async add(folder: string): Promise<void> {
      folders.add(folder);
      await store();
    },
    async settle(folder: string, isOpened: boolean): Promise<void> {
      if (!isOpened) await takeBack(folder);
      folders.delete(folder);
      await store();
    },
    isTidy,
  };
}
