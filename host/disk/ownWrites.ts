import { followLinks, isInside } from "./followLinks";

/** When this program has last changed each of the user's files and folders. */
const writtenAt = new Map<string, number>();
const followers = new Set<(place: string) => Promise<void>>();

/** Calls `follower` with each file or folder that this program has changed. The returned function ends this. */
export function followOwnWrites(follower: (place: string) => Promise<void>): () => void {
  followers.add(follower);
  return () => void followers.delete(follower);
}

/**
 * Runs `write`, in which these files or folders of the user's are changed or deleted: by the user in Vantre's window, or
 * by an agent's tool.
 */
export async function recordWrite<Result>(paths: string[], write: () => Promise<Result>): Promise<Result> {
  const places = await Promise.all(paths.map((path) => followLinks(path).catch(() => path)));
  const result = await write();
  for (const place of places) {
    writtenAt.set(place, performance.now());
    await Promise.all([...followers].map((follower) => follower(place)));
  }
  return result;
}

/**
 * Whether this program has changed the file since then, or something in this folder. What commands and other programs
 * change isn't known. `time` is one of `performance.now()`.
 */
export const isWrittenSince = (time: number, path: string): boolean =>
  [...writtenAt].some(([place, at]) => at >= time && (isInside(place, path) || isInside(path, place)));
