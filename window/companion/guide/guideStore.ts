import { create } from "zustand";

interface GuideState {
  /** the elements to highlight; the first one is highlighted now */
  path: string[];
  narration: string;
  /** what each element is for, if the model has explained it */
  explanations: string[];
  startPath(targetIds: string[], narration: string, explanations?: string[]): void;
  advancePath(): void;
  dismiss(): void;
}

export const useCompanionGuideStore = create<GuideState>()((set) => ({
  path: [],
  narration: "",
  explanations: [],
  startPath: (path, narration, explanations = []) =>
    path.length > 0 && set({ path, narration, explanations }),
  advancePath: () =>
    set(({ path, explanations }) => ({ path: path.slice(1), explanations: explanations.slice(1) })),
  dismiss: () => set({ path: [] }),
}));
