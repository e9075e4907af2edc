import { rmdir } from "node:fs/promises";
import type { Settings } from "../../settings/openSettings";

const KEY = "unopenedWorkspaces";

export type Unopened = ReturnType<typeof createUnopened>;

/**
 * Lists new project folders that aren't opened yet. If the conversation that made a folder ends first, the folder is
 * removed.
 */
export function createUnopened(settings: Pick<Settings, "get" | "set">) {
  const folders = new Set<string>();
  // If the settings can't be written, the workspace is still made.
  const store = () => settings.set(KEY, [...folders]).catch(() => {});
  const takeBack = (folder: string) => rmdir(folder).catch(() => {});
  const left = settings.get(KEY);
  // If the host was killed, its unopened folders are removed now, as far as they are empty.
  const isTidy =
    Array.isArray(left) && left.length > 0 ? Promise.all(left.map(takeBack)).then(store) : undefined;
  return {
    /** Call this before the folder is made, so that the next start knows of the folder even after a crash. */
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
