import type { ChatPaths } from "../paths/chatPaths";
import { readTextFile } from "./fileText";

/**
 * The texts of pages and scripts that an agent has written and the user has approved. The agent may open or run such a
 * file without asking again, as long as the file still has this text.
 */
const allowed = new WeakMap<ChatPaths, Map<string, string>>();

const IS_STARTED = /(^|[\\/])\.vantre[\\/]artifacts[\\/](\.temp[\\/].*\.(py|[cm]?js)|.*\.(html?|svg))$/i;

/** Whether the agent may run or open a file once the user has approved its whole text. */
export const canBeStarted = (path: string): boolean => IS_STARTED.test(path);

export const isAllowed = (paths: ChatPaths, path: string, text: string | null): boolean =>
  allowed.get(paths)?.get(path) === text;

export function allowStart(paths: ChatPaths, path: string, text: string): void {
  allowed.set(paths, (allowed.get(paths) ?? new Map()).set(path, text));
}

/** Whether the agent may run or open the file without asking. */
export async function mayStart(paths: ChatPaths, path: string): Promise<boolean> {
  return isAllowed(paths, path, await readTextFile(path, path).catch(() => null));
}
