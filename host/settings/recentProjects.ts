import { isRecord } from "../../contract";
import { answers } from "../storage/answers";
import type { KnownProjects, Project } from "../storage/knownProjects";
import { isUsersProject } from "../storage/usersProjects";
import type { Settings } from "./openSettings";

/** The paths of the projects that were opened last. Vantre's windows keep this list in the settings. */
export function recentProjects(settings: Pick<Settings, "get">): string[] {
  const recent = settings.get("recentProjects");
  return Array.isArray(recent) ? recent.filter(isRecord).map(({ path }) => String(path)) : [];
}

/**
 * The projects that were opened last. If the user has renamed the folder of one, `known.at` notices this and puts the new
 * path into the setting. Projects on a drive that doesn't answer are left out.
 */
export async function findRecentProjects(
  settings: Pick<Settings, "get">,
  known: Pick<KnownProjects, "at">,
): Promise<Project[]> {
  const found = recentProjects(settings).map(async (path) => ((await answers(path)) ? known.at(path) : []));
  return (await Promise.all(found)).flat();
}

/**
 * Removes the projects that the program made for its own work from `list`, the new recent projects. An example is the
 * copy of a project in which a routine (a task at set times) has run. Projects in `listed` aren't checked, since they
 * may lie on a drive that doesn't answer.
 */
export const onlyUsersProjects = (list: unknown, listed: string[]): unknown =>
  Array.isArray(list)
    ? list.filter(
        (one) => !isRecord(one) || listed.includes(String(one.path)) || isUsersProject(String(one.path)),
      )
    : list;

export async function renameRecentProject(
  settings: Pick<Settings, "get" | "set">,
  from: string,
  to: string,
): Promise<void> {
  if (from === to) return;
  const recent = settings.get("recentProjects");
  if (!recentProjects(settings).includes(from) || !Array.isArray(recent)) return;
  const others = recent.filter((one) => !isRecord(one) || one.path !== to);
  const renamed = others.map((one) => (isRecord(one) && one.path === from ? { ...one, path: to } : one));
  await settings.set("recentProjects", renamed);
}
