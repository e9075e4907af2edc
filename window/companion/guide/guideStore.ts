import { create } from "zustand";

interface GuideState {
  /** the first is in the spotlight; a single highlight is a path of one */
  path: string[];
  narration: string;
  startPath(targetIds: string[], narration: string): void;
  advancePath(): void;
  dismiss(): void;
}

export const useCompanionGuideStore = create<GuideState>()((set) => ({
  path: [],
  narration: "",
  startPath: (path, narration) => path.length > 0 && set({ path, narration }),
  advancePath: () => set(({ path }) => ({ path: path.slice(1) })),
  dismiss: () => set({ path: [] }),
}));
