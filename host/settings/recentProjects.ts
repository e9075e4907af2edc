import { isRecord } from "../../contract";
import { isUsersProject } from "../storage/usersProjects";
import type { Settings } from "./openSettings";

/** The paths of the projects that were opened last. Vantre's windows keep this list in the settings. */
export function recentProjects(settings: Pick<Settings, "get">): string[] {
  const recent = settings.get("recentProjects");
  return Array.isArray(recent) ? recent.filter(isRecord).map(({ path }) => String(path)) : [];
}

/**
 * A list of recent projects without those that the program made for its own work, such as the copy of a project in
 * which a routine (a task at set times) has run.
 */
export const onlyUsersProjects = (list: unknown): unknown =>
  Array.isArray(list) ? list.filter((one) => !isRecord(one) || isUsersProject(String(one.path))) : list;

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
