/*
 * Carries out changes to projects through the host and reports failures as notices. A rejected
 * call is turned into a failure result by `ioError`, so callers need only look at `ok`. Adding and
 * deleting refresh the store after the host has agreed, whereas a patch goes into the store first.
 * Archiving and deleting refuse while a chat of the project is generating, and move the window to
 * another project before the change.
 */
import {
  compareStudioProjects,
  type StudioFailure,
  type StudioProject,
  type StudioProjectPatch,
  type StudioResult,
} from "../../../contract";
import { chatStore, isSameProjectPath } from "../../chat";
import { getHostErrorMessage, getProjectStoreState } from "../../core";
import { i18n } from "../../i18n";
import { useNotificationQueueStore } from "../../notices";
import { saveFilesOf } from "../../workspace";
import { useStudioProjectsStore } from "./studioProjectsStore";

const { getState, setState } = useStudioProjectsStore;

export const ioError = (error: unknown): StudioFailure => ({
  ok: false,
  code: "IO_ERROR",
  message: getHostErrorMessage(error),
});
export const tellFailure = (text: string): void =>
  useNotificationQueueStore.getState().showTransientError(text);

/** Shows the change at once. If the host refuses it, the host's list is loaded again. */
export async function patchProject(path: string, patch: StudioProjectPatch): Promise<void> {
  // A patch can carry null to clear `archivedAt`; the store keeps undefined for that, as for a
  // project that was never archived.
  const apply = (project: StudioProject): StudioProject => {
    if (!isSameProjectPath(project.path, path)) return project;
    const patched = { ...project, ...patch };
    return { ...patched, archivedAt: patched.archivedAt ?? undefined };
  };
  // The loose project is kept apart from the list and has to be patched separately. `sort` works
  // on the array that `map` has just made, so the store's old one isn't altered.
  const { projects, looseProject } = getState();
  setState({
    projects: projects.map(apply).sort(compareStudioProjects),
    looseProject: looseProject && apply(looseProject),
  });
  const { ok } = await window.hostAPI.studioUpdateProjectMeta(path, patch).catch(ioError);
  if (!ok) void getState().refresh();
}

/** With `folder`, that folder becomes the project; otherwise a new one is created. */
export async function addProject(
  name: string,
  description: string,
  folder: string | null,
): Promise<StudioResult> {
  // Taken off `hostAPI` and called on their own, so these functions mustn't depend on `this`.
  const { studioAdoptFolder, studioCreateProject } = window.hostAPI;
  const result = await (folder
    ? studioAdoptFolder(folder, name, description)
    : studioCreateProject(name, description)
  ).catch(ioError);
  // Awaited, so that the list has been read again by the time the caller learns of the success.
  if (result.ok) await getState().refresh();
  return result;
}

/**
 * The list of generating chats covers all projects, so each chat is first traced to its own.
 */
function isBusy(path: string): boolean {
  const { generatingSessionIds, _projectBySession } = chatStore.getState();
  return generatingSessionIds.some((chatId) => isSameProjectPath(_projectBySession.get(chatId), path));
}

function leaveProject(path: string): void {
  const window = getProjectStoreState();
  if (!isSameProjectPath(window?.currentProjectPath, path)) return;
  // The first project in the store's order that isn't archived. With A archived, leaving B in A,
  // B, C leads to C. If there is none, the window is left without a project.
  const next = getState().projects.find((project) => !project.archivedAt && project.path !== path);
  window?.setCurrentPath(next?.path ?? null);
}

export async function archiveProject({ path, name }: StudioProject): Promise<void> {
  if (isBusy(path)) return tellFailure(i18n.t("common:studio.archive.busy", { name }));
  leaveProject(path);
  await patchProject(path, { archivedAt: Date.now() });
}

export async function deleteProject({ path, name }: StudioProject): Promise<void> {
  // Used twice: for chats that this window knows to be generating, and for the host's own BUSY
  // answer.
  const busy = i18n.t("common:studio.delete.busy", { name });
  if (isBusy(path)) return tellFailure(busy);
  // Text that was saved after its folder has gone to the trash would make a new folder.
  if (!(await saveFilesOf(path))) return;
  leaveProject(path);
  const answer = await window.hostAPI.studioRemoveProject(path).catch(ioError);
  if (!answer.ok) return tellFailure(answer.code === "BUSY" ? busy : i18n.t("common:studio.delete.failed"));
  // The refresh finds the project gone, and the store then drops its tabs, open files and chat
  // rows.
  await getState().refresh();
}
