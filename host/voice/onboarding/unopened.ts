import { rmdir } from "node:fs/promises";
import type { Settings } from "../../settings/openSettings";

const KEY = "unopenedWorkspaces";

export type Unopened = ReturnType<typeof createUnopened>;

/**
 * Folders that a first run has made and not opened yet. They are removed when its talk breaks off, since the next talk
 * makes its own.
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
    /** before it's made, since the host can end at any moment */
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
