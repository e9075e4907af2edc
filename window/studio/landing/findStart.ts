import { getStoreApi, isRecentProject, type RecentProject } from "../../core";

const MOST_ROWS = 20;
/** The folder in which the studio stores chats without a project. */
const LOOSE_CHATS = /[/\\]\.loose$/;

/** What a window without a project starts with: `resume` is opened at once, else the user picks one of `recents`. */
export interface Start {
  resume?: string;
  recents: RecentProject[];
}

export async function findStart(mayResume: boolean): Promise<Start> {
  const [isFirstWindow, recents] = await Promise.all([readIsFirstWindow(), readRecents()]);
  // Undefined if the folder can't be examined, for example because its drive doesn't answer.
  const areThere = await Promise.all(
    recents.map(({ path }) => window.hostAPI?.directoryExists(path).catch(() => undefined)),
  );
  // Only the newest project is resumed. If its folder isn't there, the user chooses.
  const resume = mayResume && isFirstWindow && areThere[0] ? recents[0].path : undefined;
  const present = recents.filter((_, index) => areThere[index] !== false);
  return { resume, recents: present.slice(0, MOST_ROWS) };
}

async function readIsFirstWindow(): Promise<boolean> {
  return (await window.hostAPI?.isFirstWindow().catch(() => false)) === true;
}

async function readRecents(): Promise<RecentProject[]> {
  const stored = await getStoreApi()
    ?.get("recentProjects")
    .catch(() => []);
  return (Array.isArray(stored) ? stored : [])
    .filter((entry) => isRecentProject(entry) && !LOOSE_CHATS.test(entry.path))
    .sort((a, b) => b.lastOpened - a.lastOpened);
}
