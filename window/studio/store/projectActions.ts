import { getProjectStoreState } from "../../core";
import { i18n } from "../../i18n";
import { tellFailure } from "./projectChanges";
import { type NewChatOptions, useStudioProjectsStore } from "./studioProjectsStore";

const { requestInProject, ensureLooseRoot } = useStudioProjectsStore.getState();

export const newChatIn = (projectPath: string, options?: NewChatOptions): void =>
  requestInProject({ projectPath, kind: "newChat", ...options });
export const openChatIn = (projectPath: string, chatId: string): void =>
  requestInProject({ projectPath, kind: "openChat", chatId });
export const newRoutineIn = (projectPath: string): void =>
  requestInProject({ projectPath, kind: "newRoutine" });
export const openRoutine = (projectPath: string, routineId: string): void =>
  requestInProject({ projectPath, kind: "openRoutine", routineId });

async function looseRootOrTell(): Promise<string | null> {
  const path = await ensureLooseRoot();
  if (!path) tellFailure(i18n.t("common:studio.sidebar.noStudioFolder"));
  return path;
}

export async function newLooseChat(): Promise<void> {
  const path = await looseRootOrTell();
  if (path) newChatIn(path);
}

/** Starts a chat in the project that the user is looking at, or else without a project. */
export function newChatHere(): void {
  const path = getProjectStoreState()?.currentProjectPath;
  if (path && useStudioProjectsStore.getState().page !== "projects") newChatIn(path);
  else void newLooseChat();
}

/** A tab needs a project. If none is open, the tab opens among the chats without a project. */
export async function openStudioTab(type: "routines" | "apps"): Promise<void> {
  const projectPath = getProjectStoreState()?.currentProjectPath ?? (await looseRootOrTell());
  if (projectPath) requestInProject({ projectPath, kind: "openTab", type });
}
