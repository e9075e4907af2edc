/*
 * Holds the latest prompt suggestions of up to 50 projects in one store. Both ways of writing end
 * in the same function, which builds a new map each time, so subscribers notice the change.
 */
import { create } from "zustand";
import type { ProjectSuggestions } from "../../../contract";

const MOST_PROJECTS = 50;

interface PromptSuggestionStore {
  /** by project path, with the newest at the end */
  byProject: ReadonlyMap<string, ProjectSuggestions>;
  setResult(projectPath: string, result: ProjectSuggestions): void;
  /** handles an update that the host sends by itself */
  applyUpdate(
    update: Pick<ProjectSuggestions, "suggestions"> & { projectPath: string; isGenerating?: boolean },
  ): void;
}

export const usePromptSuggestionStore = create<PromptSuggestionStore>()((set) => {
  const setResult = (projectPath: string, { suggestions, isGenerating }: ProjectSuggestions): void =>
    set(({ byProject }) => {
      // Removing the project and adding it at the end makes it the newest. With 50 others,
      // slice(-49) drops the first, which is the oldest.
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
