import { isRecord } from "../../contract";
import type { Settings } from "./openSettings";

/** The folders that were opened last, as windows remember them. */
export function recentProjects(settings: Pick<Settings, "get">): string[] {
  const recent = settings.get("recentProjects");
  return Array.isArray(recent) ? recent.filter(isRecord).map(({ path }) => String(path)) : [];
}
