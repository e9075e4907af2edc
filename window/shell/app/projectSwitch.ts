import { create } from "zustand";
import { raise } from "../../bridge";
import { chatStore } from "../../chat";
import { stopChat } from "../../composer";
import { pendingPermissions } from "../../context";
import { getProjectStoreState } from "../../core";
import { countWorkingPlans, dagActions, runningPlans } from "../../taskgraph";

/** The work that would be lost by leaving the project. */
interface WorkAtRisk {
  streamingCount: number;
  unsavedCount: number;
}

interface ProjectSwitch {
  /** set while the user is being asked */
  atRisk: WorkAtRisk | null;
  /** the user has closed the project, so the start page doesn't open it again */
  hasLeft: boolean;
  /** leaves the project, but asks first if work would be lost */
  request(): void;
  leave(): void;
  /** saves all files first, and stays if one can't be saved */
  saveAndLeave(): Promise<void>;
  stay(): void;
}

/** The chats whose turns run in this page and would end with it. */
function chatsAtWork(): string[] {
  const { generatingSessionIds, getChatStateBySession } = chatStore.getState();
  return generatingSessionIds.filter((chatId) => getChatStateBySession(chatId)?.turnToken);
}

/** Leaving the project stops these chats. One that waits for the user's answer goes on waiting. */
const chatsToStop = () => chatsAtWork().filter((chatId) => !pendingPermissions.hasPending(chatId));

/** Plans count too, because they keep working between the turns of their child chats. */
export const countRunningWork = (chats = chatsAtWork()): number => chats.length || countWorkingPlans();

export const useProjectSwitch = create<ProjectSwitch>()((set, get) => ({
  atRisk: null,
  hasLeft: false,
  request: () => {
    if (!getProjectStoreState()?.currentProjectPath || get().atRisk) return;
    const atRisk = {
      streamingCount: countRunningWork(chatsToStop()),
      unsavedCount: window.hostAPI?.getUnsavedFiles().length ?? 0,
    };
    if (atRisk.streamingCount || atRisk.unsavedCount) set({ atRisk });
    else get().leave();
  },
  leave: () => {
    for (const chatId of runningPlans()) dagActions.stopDAG(chatId);
    for (const chatId of chatsToStop()) void stopChat(chatId);
    for (const filePath of window.hostAPI?.getUnsavedFiles() ?? [])
      raise("monaco-discard-file", { filePath });
    set({ atRisk: null, hasLeft: true });
    getProjectStoreState()?.setCurrentPath(null);
  },
  saveAndLeave: async () => {
    await window.hostAPI?.saveAllUnsavedFiles();
    if (window.hostAPI?.getUnsavedFiles().length) get().stay();
    else get().leave();
  },
  stay: () => set({ atRisk: null }),
}));
