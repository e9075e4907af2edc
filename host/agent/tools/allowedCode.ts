import type { ChatPaths } from "../paths/chatPaths";
import { readTextFile } from "./fileText";

/**
 * By chat and path, the texts that the user has approved: those of web pages, and of scripts that make documents. While
 * a file still holds the approved text, it's opened or run without asking again.
 */
const allowed = new WeakMap<ChatPaths, Map<string, string>>();

const IS_STARTED = /(^|[\\/])\.vantre[\\/]artifacts[\\/](\.temp[\\/].*\.(py|[cm]?js)|.*\.(html?|svg))$/i;

/**
 * Whether approving this change also allows opening or running the file. It does if the user has then seen the whole
 * text.
 */
export const allowsStart = (paths: ChatPaths, path: string, before: string | null): boolean =>
  IS_STARTED.test(path) && (before === null || allowed.get(paths)?.get(path) === before);

export function allowStart(paths: ChatPaths, path: string, text: string): void {
  allowed.set(paths, (allowed.get(paths) ?? new Map()).set(path, text));
}

/** Whether the file may be opened or run without asking, since it still holds the text that the user approved. */
export async function mayStart(paths: ChatPaths, path: string): Promise<boolean> {
  const text = allowed.get(paths)?.get(path);
  return text !== undefined && (await readTextFile(path, path).catch(() => null)) === text;
}
