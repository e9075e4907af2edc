import type { ChatPaths } from "../paths/chatPaths";
import { readTextFile } from "./fileText";

/**
 * The approved texts of pages and scripts. The agent may open or run such a file without asking while its text is
 * unchanged.
 */
const allowed = new WeakMap<ChatPaths, Map<string, string>>();

const IS_STARTED = /(^|[\\/])\.vantre[\\/]artifacts[\\/](\.temp[\\/].*\.(py|[cm]?js)|.*\.(html?|svg))$/i;

/**
 * Whether approving a change also lets the file start without asking. The user must have seen the whole text, so the
 * file must be new, or its earlier text must have been approved.
 */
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
