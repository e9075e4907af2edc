import { reloadPage } from "../../bridge";
import { getHostErrorMessage } from "../errors/readErrors";
import { moveProjectStorage, nameProject } from "../storage/projectStorage";
import { getProjectStoreState } from "./currentProject";
import { moveDescription } from "./keptDescriptions";
import { forgetRecentProjects } from "./recentProjects";
import { tellProjectMissing } from "./tellProjectGone";

/**
 * Returns the canonical path of a project's folder. If the folder can't be opened, tells the user and returns
 * null. Data that was stored under another path of the project is moved.
 */
export async function settleProject(given: string): Promise<string | null> {
  const found = await window.hostAPI.settleProject(given).catch((error: unknown) => {
    tellProjectMissing(getHostErrorMessage(error));
    return null;
  });
  if (!found) return null;
  const { path, id, otherNames } = found;
  for (const name of otherNames) {
    moveProjectStorage(name, id);
    await moveDescription(name, id);
  }
  const isNameReused = nameProject(path, id);
  if (given !== path) await forgetRecentProjects([given]);
  if (!isNameReused) return path;
  // The page reloads, since the path belonged to another project, whose tabs and chats it would show.
  await window.hostAPI.saveWindowProject(path);
  reloadPage();
  return new Promise(() => {});
}

/** Opens a folder in this window, by any path that leads to it. Returns whether that worked. */
export async function openFolderAsProject(path: string): Promise<boolean> {
  tellProjectMissing(null);
  const project = await settleProject(path);
  if (project) getProjectStoreState()?.setCurrentPath(project);
  return project !== null;
}
