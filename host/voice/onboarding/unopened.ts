import { rmdir } from "node:fs/promises";
import type { Settings } from "../../settings/openSettings";

const KEY = "unopenedWorkspaces";

export type Unopened = ReturnType<typeof createUnopened>;

/**
 * In the first conversation with a new user, the assistant can make a folder for a project. The folder is opened at the
 * end of the conversation. If the conversation ends early, the folder is removed again. So this keeps a list of the
 * folders that aren't opened yet.
 */
export function createUnopened(settings: Pick<Settings, "get" | "set">) {
  const folders = new Set<string>();
  // If the list can't be stored, the folder is made anyway.
  const store = () => settings.set(KEY, [...folders]).catch(() => {});
  const takeBack = (folder: string) => rmdir(folder).catch(() => {});
  const left = settings.get(KEY);
  // Vantre didn't end normally the last time, so these folders are left over. They are removed now if they are empty.
  const isTidy =
    Array.isArray(left) && left.length > 0 ? Promise.all(left.map(takeBack)).then(store) : undefined;
  return {
    /** Call this before the folder is made. Then it can still be removed at the next start if Vantre crashes. */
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
