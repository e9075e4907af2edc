/*
 * Gives a component the current project's suggestions and asks the host for them when the project
 * changes. Answers go into the shared store, and what is shown is the store's entry merged into
 * what is already on screen. A refresh asks for new ones and empties the screen's copy when they
 * arrive, since the merge would otherwise keep the old ones.
 */
import { useEffect, useState } from "react";
import type { PromptSuggestion, SuggestionContext } from "../../../contract";
import { getProjectStoreState, useCurrentProjectPath } from "../../core";
import { i18n } from "../../i18n";
import { isActiveProviderLocal } from "./isActiveProviderLocal";
import { mergePromptSuggestions, PROMPT_SUGGESTION_KINDS } from "./mergePromptSuggestions";
import { usePromptSuggestionStore } from "./promptSuggestionStore";

export interface ProjectPromptSuggestions {
  /** null while there are only the built-in suggestions */
  suggestions: PromptSuggestion[] | null;
  isLoading: boolean;
  isRefreshing: boolean;
  refresh(): void;
}

const suggestionRequestOptions = (): SuggestionContext => ({
  projectDescription: getProjectStoreState()?.projectDescription ?? "",
  locale: i18n.language,
  activeProviderIsLocal: isActiveProviderLocal(),
});

const NONE = { suggestions: null, isGenerating: false };

export function useProjectPromptSuggestions(): ProjectPromptSuggestions {
  const path = useCurrentProjectPath();
  const setResult = usePromptSuggestionStore((state) => state.setResult);
  const latest = usePromptSuggestionStore(({ byProject }) => byProject.get(path ?? "")) ?? NONE;
  const [shown, setShown] = useState<{ path: string | null; suggestions: PromptSuggestion[] | null }>({
    path,
    suggestions: null,
  });
  const [fetchedPath, setFetchedPath] = useState<string | null>(null);
  // A path instead of a flag, so that another project isn't shown as refreshing after a switch.
  const [refreshedPath, setRefreshedPath] = useState<string | null>(null);

  // Suggestions on screen keep their places while the host makes more.
  const held = shown.path === path ? shown.suggestions : null;
  const suggestions = mergePromptSuggestions(held, latest.suggestions);
  // Setting state while rendering makes React render again at once. This ends after one more pass,
  // because merging the same input into its own result returns the same array.
  if (suggestions !== held || shown.path !== path) setShown({ path, suggestions });

  useEffect(() => {
    if (!path) return;
    // An answer for a project that the user has left meanwhile is dropped.
    let isShown = true;
    const ask = async () => {
      const answer = await window.shortcutsAPI
        ?.getForProject(path, suggestionRequestOptions())
        .catch(() => null);
      if (!isShown) return;
      // A failed call is stored as an empty result too, so that loading ends.
      setResult(path, answer ?? NONE);
      setFetchedPath(path);
    };
    void ask();
    return () => {
      isShown = false;
    };
  }, [path, setResult]);

  const refresh = async () => {
    if (!path || refreshedPath) return;
    setRefreshedPath(path);
    const answer = await window.shortcutsAPI
      ?.refreshForProject(path, suggestionRequestOptions())
      .catch(() => null);
    setRefreshedPath(null);
    // If no new suggestions came, the old ones stay on screen.
    if (!answer?.suggestions || getProjectStoreState()?.currentProjectPath !== path) return;
    setShown({ path, suggestions: null });
    setResult(path, answer);
  };

  const isRefreshing = refreshedPath !== null && refreshedPath === path;
  // Once all three places are filled, loading ends even if the host is still generating.
  const isComplete = (suggestions?.length ?? 0) >= PROMPT_SUGGESTION_KINDS.length;
  const isArriving = path !== null && (fetchedPath !== path || latest.isGenerating);
  return {
    suggestions,
    isLoading: isRefreshing || (isArriving && !isComplete),
    isRefreshing,
    refresh: () => void refresh(),
  };
}
