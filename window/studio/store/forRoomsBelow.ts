/*
 * Gathers the studio's functions for other parts of the program into one object. They work on the
 * studio's store and the window's project; the only thing kept here is the path last open in each
 * mode, which the mode switch writes when leaving a mode and reads when entering one.
 */
import type { WorkspaceMode } from "../../../contract";
import { isSameProjectPath } from "../../chat";
import { getProjectStoreState } from "../../core";
import {
  findStudioProject,
  isAtHomeInStudio,
  isStudioProject,
  useStudioProjects,
  useStudioProjectsStore,
} from "./studioProjectsStore";

/** Stored in the session storage, which is separate for each window and survives a reload. */
const pathKey = (mode: WorkspaceMode) => `projectOfMode:${mode}`;

function applyWorkspaceModeSwitch(mode: WorkspaceMode, previous: WorkspaceMode): void {
  // Hides the global `window` within this function.
  const window = getProjectStoreState();
  const current = window?.currentProjectPath ?? "";
  sessionStorage.setItem(pathKey(previous), current);
  const remembered = sessionStorage.getItem(pathKey(mode));
  const studio = useStudioProjectsStore.getState();
  // With nothing remembered, or a folder that the studio doesn't know, the studio opens on its
  // projects page and without a project.
  const showsProjects = mode === "studio" && !isAtHomeInStudio(remembered);
  studio.openPage(showsProjects ? "projects" : "none");
  // After a restart nothing is remembered. The folder for the studio's chats without a project holds no code.
  const isLoose = mode === "code" && isSameProjectPath(studio.looseRoot, current);
  // `??` matters: a mode that was left without a project is entered without one again, and only a
  // missing entry falls back to the current folder.
  const next = showsProjects ? "" : (remembered ?? (isLoose ? "" : current));
  if (next !== current) window?.setCurrentPath(next || null);
}

function reloadStudioChats(path: string): void {
  const { chatsByProject, loadChats } = useStudioProjectsStore.getState();
  // Reloads under the spelling that the store already uses, since another one would add a second
  // entry. A project whose chats were never loaded is left alone.
  const key = Object.keys(chatsByProject).find((known) => isSameProjectPath(known, path));
  if (key) void loadChats(key);
}

function touchStudioChat(path: string, chatId: string, updatedAt: number): void {
  const { chatsByProject, changeChatRows } = useStudioProjectsStore.getState();
  // An unknown chat needs a reload to get its row; for a known one, the new time is enough.
  if (!chatsByProject[path]?.some(({ id }) => id === chatId)) reloadStudioChats(path);
  changeChatRows(path, (rows) => rows.map((row) => (row.id === chatId ? { ...row, updatedAt } : row)));
}

const studioProjectName = (path: string): string | undefined =>
  findStudioProject(useStudioProjectsStore.getState(), path)?.name;

export const studioForRoomsBelow = {
  applyWorkspaceModeSwitch,
  useStudioProjects,
  isStudioProject,
  studioProjectName,
  openProjectPage: useStudioProjectsStore.getState().openProjectPage,
  touchStudioChat,
  reloadStudioChats,
};
