import type { ChatPaths } from "../paths/chatPaths";
import { readTextFile } from "./fileText";

/**
 * The pages, and the scripts that make documents, to which a chat's user said yes when they were written, with the texts
 * that the yes was given to. They were written to be opened or run, so that isn't asked about again.
 */
const allowed = new WeakMap<ChatPaths, Map<string, string>>();

const IS_STARTED = /(^|[\\/])\.vantre[\\/]artifacts[\\/](\.temp[\\/].*\.(py|[cm]?js)|.*\.(html?|svg))$/i;

/** Whether a yes to this change lets the file be opened or run: the user has then seen all of it. */
export const allowsStart = (paths: ChatPaths, path: string, before: string | null): boolean =>
  IS_STARTED.test(path) && (before === null || allowed.get(paths)?.get(path) === before);

export function allowStart(paths: ChatPaths, path: string, text: string): void {
  allowed.set(paths, (allowed.get(paths) ?? new Map()).set(path, text));
}

/** The file may have been changed since. */
export async function mayStart(paths: ChatPaths, path: string): Promise<boolean> {
  const text = allowed.get(paths)?.get(path);
  return text !== undefined && (await readTextFile(path, path).catch(() => null)) === text;
}
