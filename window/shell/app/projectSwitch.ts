import { create } from "zustand";
import { raise } from "../../bridge";
import { chatStore } from "../../chat";
import { stopChat } from "../../composer";
import { getProjectStoreState } from "../../core";
import { countWorkingPlans, dagActions, runningPlans } from "../../taskgraph";

/** What the user loses by leaving the project. */
interface WorkAtRisk {
  streamingCount: number;
  unsavedCount: number;
}

interface ProjectSwitch {
  /** the question on screen */
  atRisk: WorkAtRisk | null;
  /** the user left the project on purpose, so the landing doesn't open it again */
  hasLeft: boolean;
  /** Leaves the open project, after asking when work would be lost. */
  request(): void;
  leave(): void;
  /** Saves all files first. One that can't be saved keeps the user here. */
  saveAndLeave(): Promise<void>;
  stay(): void;
}

/** The chats whose turns run in this page, and so end with it. */
function chatsAtWork(): string[] {
  const { generatingSessionIds, getChatStateBySession } = chatStore.getState();
  return generatingSessionIds.filter((chatId) => getChatStateBySession(chatId)?.turnToken);
}

/** A plan is at work between the turns of its children too. */
export const countRunningWork = (): number => chatsAtWork().length || countWorkingPlans();

export const useProjectSwitch = create<ProjectSwitch>()((set, get) => ({
  atRisk: null,
  hasLeft: false,
  request: () => {
    if (!getProjectStoreState()?.currentProjectPath || get().atRisk) return;
    const atRisk = {
      streamingCount: countRunningWork(),
      unsavedCount: window.hostAPI?.getUnsavedFiles().length ?? 0,
    };
    if (atRisk.streamingCount || atRisk.unsavedCount) set({ atRisk });
    else get().leave();
  },
  leave: () => {
    for (const chatId of runningPlans()) dagActions.stopDAG(chatId);
    for (const chatId of chatsAtWork()) void stopChat(chatId);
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
