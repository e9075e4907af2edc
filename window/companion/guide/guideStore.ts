import { create } from "zustand";

interface GuideState {
  /** the first is in the spotlight; a single highlight is a path of one */
  path: string[];
  narration: string;
  /** what each is good for, where the model has said it */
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
