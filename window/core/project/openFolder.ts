import { moveProjectStorage } from "../storage/projectStorage";
import { getProjectStoreState } from "./currentProject";
import { moveDescription } from "./keptDescriptions";
import { forgetRecentProjects } from "./recentProjects";
import { tellProjectGone } from "./tellProjectGone";

/**
 * The name under which everybody knows a project's folder. What was kept here under another path to it, or
 * under the place from which it was moved, comes along.
 */
export async function settleProject(given: string): Promise<string> {
  const found = await window.hostAPI.settleProject(given).catch(() => null);
  if (!found) return given;
  const others = [given, found.formerPath ?? ""].filter((path) => path && path !== found.path);
  for (const path of others) {
    moveProjectStorage(path, found.path);
    await moveDescription(path, found.path);
    await window.hostAPI.ipc.invoke("unsaved-text:move", path, found.path).catch(() => {});
  }
  if (others.length > 0) await forgetRecentProjects(others);
  return found.path;
}

/** Opens a folder in this window, whatever path to it the user has named. */
export async function openFolderAsProject(path: string): Promise<void> {
  tellProjectGone(null);
  getProjectStoreState()?.setCurrentPath(await settleProject(path));
}
