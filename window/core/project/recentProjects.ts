/*
 * Maintains the host's list of recently opened projects. Both functions that change it read the
 * list, compute a new one and write it back as a single step in the same queue, so that changes
 * made in this window don't overwrite each other. Failures are ignored, since opening a project
 * doesn't depend on the list.
 */
import { isRecord } from "../../../contract";
import { normalizePath } from "../paths/normalizePath";
import { getStoreApi } from "../settings/host";
import { inOrder } from "../settings/inOrder";

export interface RecentProject {
  path: string;
  /** epoch milliseconds */
  lastOpened: number;
}

const MOST_REMEMBERED = 20;

/** Moves the project to the top. Each project is listed once, even if its path was written in different ways. */
export function promoteRecentProject(list: unknown, path: string, time: number): RecentProject[] {
  // Expects `path` in normal form, as the others are compared with it after normalizing. The empty
  // string drops entries whose path is blank. Of duplicates, the first keeps its place and time.
  const seen = new Set(["", path]);
  const others = (Array.isArray(list) ? list : [])
    .filter(isRecentProject)
    .map((project) => ({ ...project, path: normalizePath(project.path) }))
    .filter((project) => !seen.has(project.path) && seen.add(project.path));
  return [{ path, lastOpened: time }, ...others].slice(0, MOST_REMEMBERED);
}

/**
 * A time stored as text, such as "6", is refused, because `Number.isFinite` doesn't convert.
 */
export const isRecentProject = (entry: unknown): entry is RecentProject =>
  isRecord(entry) && typeof entry.path === "string" && entry.path !== "" && Number.isFinite(entry.lastOpened);

export async function rememberRecentProject(path: string): Promise<void> {
  const store = getStoreApi();
  if (!store) return;
  await inOrder("recentProjects", async () => {
    const stored = await store.get("recentProjects");
    await store.set("recentProjects", promoteRecentProject(stored, path, Date.now()));
  }).catch(() => {});
}

/** Removes paths of projects that are also listed under another path. */
export async function forgetRecentProjects(paths: string[]): Promise<void> {
  const store = getStoreApi();
  // Malformed entries count as others, so they are left in place here.
  const isOther = (entry: unknown) => !isRecentProject(entry) || !paths.includes(normalizePath(entry.path));
  await inOrder("recentProjects", async () => {
    const stored = await store?.get("recentProjects");
    // Writes only if at least one entry would go.
    if (Array.isArray(stored) && !stored.every(isOther))
      await store?.set("recentProjects", stored.filter(isOther));
  }).catch(() => {});
}
