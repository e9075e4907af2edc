import type { ChatPaths } from "../paths/chatPaths";
import { readTextFile } from "./fileText";

/**
 * The texts of pages and scripts that the user has approved. While a file is unchanged, it may start without asking.
 */
const allowed = new WeakMap<ChatPaths, Map<string, string>>();

const IS_STARTED = /(^|[\\/])\.vantre[\\/]artifacts[\\/](\.temp[\\/].*\.(py|[cm]?js)|.*\.(html?|svg))$/i;

/** Whether approving this change also allows starting the file, since the user has then seen its whole text. */
export const allowsStart = (paths: ChatPaths, path: string, before: string | null): boolean =>
  IS_STARTED.test(path) && (before === null || allowed.get(paths)?.get(path) === before);

export function allowStart(paths: ChatPaths, path: string, text: string): void {
  allowed.set(paths, (allowed.get(paths) ?? new Map()).set(path, text));
}

/** Whether the file still holds the text that the user approved, so that it may start without asking. */
export async function mayStart(paths: ChatPaths, path: string): Promise<boolean> {
  const text = allowed.get(paths)?.get(path);
  return text !== undefined && (await readTextFile(path, path).catch(() => null)) === text;
}
