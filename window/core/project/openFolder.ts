import { reloadPage } from "../../bridge";
import { getHostErrorMessage } from "../errors/readErrors";
import { moveProjectStorage, nameProject } from "../storage/projectStorage";
import { getProjectStoreState } from "./currentProject";
import { moveDescription } from "./keptDescriptions";
import { forgetRecentProjects } from "./recentProjects";
import { tellProjectMissing } from "./tellProjectGone";

/**
 * The one path of a project's folder, or null when it can't be opened, which the user is told. What was kept here
 * under another name of the project comes along.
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
  // The path was another project's before, whose tabs and chats this page would show. So the page is loaded anew.
  await window.hostAPI.saveWindowProject(path);
  reloadPage();
  return new Promise(() => {});
}

/** Opens a folder in this window, whatever path to it the user has named. Answers whether it could be opened. */
export async function openFolderAsProject(path: string): Promise<boolean> {
  tellProjectMissing(null);
  const project = await settleProject(path);
  if (project) getProjectStoreState()?.setCurrentPath(project);
  return project !== null;
}
