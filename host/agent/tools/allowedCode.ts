import type { ChatPaths } from "../paths/chatPaths";
import { readTextFile } from "./fileText";

/**
 * By chat and path: the approved text of each page and document-making script. While a file holds that text, it's
 * opened or run without another question.
 */
const allowed = new WeakMap<ChatPaths, Map<string, string>>();

const IS_STARTED = /(^|[\\/])\.vantre[\\/]artifacts[\\/](\.temp[\\/].*\.(py|[cm]?js)|.*\.(html?|svg))$/i;

/** Whether a yes to this change lets the file be opened or run: the user has then seen all of it. */
export const allowsStart = (paths: ChatPaths, path: string, before: string | null): boolean =>
  IS_STARTED.test(path) && (before === null || allowed.get(paths)?.get(path) === before);

export function allowStart(paths: ChatPaths, path: string, text: string): void {
  allowed.set(paths, (allowed.get(paths) ?? new Map()).set(path, text));
}

/** Whether the file may be opened or run without a question: it still holds the text that the user approved. */
export async function mayStart(paths: ChatPaths, path: string): Promise<boolean> {
  const text = allowed.get(paths)?.get(path);
  return text !== undefined && (await readTextFile(path, path).catch(() => null)) === text;
}
