import { create } from "zustand";
import { chatStore } from "../../chat";
import { getProjectStoreState } from "../../core";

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
  stay(): void;
}

export const useProjectSwitch = create<ProjectSwitch>()((set, get) => ({
  atRisk: null,
  hasLeft: false,
  request: () => {
    if (!getProjectStoreState()?.currentProjectPath || get().atRisk) return;
    const atRisk = {
      streamingCount: chatStore.getState().generatingSessionIds.length,
      unsavedCount: window.hostAPI?.getUnsavedFiles().length ?? 0,
    };
    if (atRisk.streamingCount || atRisk.unsavedCount) set({ atRisk });
    else get().leave();
  },
  leave: () => {
    set({ atRisk: null, hasLeft: true });
    getProjectStoreState()?.setCurrentPath(null);
  },
  stay: () => set({ atRisk: null }),
}));
