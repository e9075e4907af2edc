import { moveProjectStorage, nameProject } from "../storage/projectStorage";
import { getProjectStoreState } from "./currentProject";
import { moveDescription } from "./keptDescriptions";
import { forgetRecentProjects } from "./recentProjects";
import { tellProjectGone } from "./tellProjectGone";

/** The one path of a project's folder. What was kept here under another name of the project comes along. */
export async function settleProject(given: string): Promise<string> {
  const found = await window.hostAPI.settleProject(given).catch(() => null);
  if (!found) return given;
  const { path, id, otherNames } = found;
  for (const name of otherNames) {
    moveProjectStorage(name, id);
    await moveDescription(name, id);
  }
  nameProject(path, id);
  if (given !== path) await forgetRecentProjects([given]);
  return path;
}

/** Opens a folder in this window, whatever path to it the user has named. */
export async function openFolderAsProject(path: string): Promise<void> {
  tellProjectGone(null);
  getProjectStoreState()?.setCurrentPath(await settleProject(path));
}
