import { rmdir } from "node:fs/promises";
import type { Settings } from "../../settings/openSettings";

const KEY = "unopenedWorkspaces";

export type Unopened = ReturnType<typeof createUnopened>;

/**
 * The first run and the workspace planner are conversations that make a project folder. This lists these folders until
 * they are opened. If the conversation ends before that, its folder is removed, since the next conversation makes a new
 * one.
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
    /** Has to be called before the folder is made, so that the next start knows it even if the host is killed. */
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
