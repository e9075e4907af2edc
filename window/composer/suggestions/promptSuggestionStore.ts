import { create } from "zustand";
import type { ProjectSuggestions } from "../../../contract";

const MOST_PROJECTS = 50;

interface PromptSuggestionStore {
  /** by project path, the one written last at the end */
  byProject: ReadonlyMap<string, ProjectSuggestions>;
  setResult(projectPath: string, result: ProjectSuggestions): void;
  /** what the host tells unasked */
  applyUpdate(
    update: Pick<ProjectSuggestions, "suggestions"> & { projectPath: string; isGenerating?: boolean },
  ): void;
}

/** The prompts that the host suggests for each project. */
export const usePromptSuggestionStore = create<PromptSuggestionStore>()((set) => {
  const setResult = (projectPath: string, { suggestions, isGenerating }: ProjectSuggestions): void =>
    set(({ byProject }) => {
      const others = [...byProject].filter(([path]) => path !== projectPath);
      return {
        byProject: new Map([
          ...others.slice(1 - MOST_PROJECTS),
          [projectPath, { suggestions, isGenerating }],
        ]),
      };
    });
  return {
    byProject: new Map(),
    setResult,
    applyUpdate: ({ projectPath, suggestions, isGenerating = false }) =>
      setResult(projectPath, { suggestions, isGenerating }),
  };
});
