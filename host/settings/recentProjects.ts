import { isRecord } from "../../contract";
import { isUsersProject } from "../storage/usersProjects";
import type { Settings } from "./openSettings";

/** The folders that were opened last, as windows remember them. */
export function recentProjects(settings: Pick<Settings, "get">): string[] {
  const recent = settings.get("recentProjects");
  return Array.isArray(recent) ? recent.filter(isRecord).map(({ path }) => String(path)) : [];
}

/** The list as it's stored, whatever folders windows have shown. */
export const onlyUsersProjects = (list: unknown): unknown =>
  Array.isArray(list) ? list.filter((one) => !isRecord(one) || isUsersProject(String(one.path))) : list;
