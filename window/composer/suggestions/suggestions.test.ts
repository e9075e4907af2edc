/*
 * Checks that merging keeps suggestions in place, which project the store forgets first, and that
 * a local model counts as local without any validation result being set up. The last two tests
 * work on the real stores through getState and setState, without rendering a component.
 */
import { expect, it } from "vitest";
import type { ModelPreset, PromptSuggestion } from "../../../contract";
import { LOCAL_PROVIDER } from "../../catalogue/predefined/local";
import { useGlobalStore } from "../../core";
import { isActiveProviderLocal } from "./isActiveProviderLocal";
import { mergePromptSuggestions } from "./mergePromptSuggestions";
import { usePromptSuggestionStore } from "./promptSuggestionStore";

const made = (...texts: string[]): PromptSuggestion[] =>
  texts.map((text) => {
    const [kind, title] = text.split(":");
    return { kind, title, prompt: title, emoji: "x" } as PromptSuggestion;
  });

it("never moves a suggestion that the user sees, and fills empty places", () => {
  const shown = made("stretch:old", "continuation:old");
  // The result follows the fixed order of kinds, not that of either input: the old continuation,
  // the new project-state, the old stretch.
  const merged = mergePromptSuggestions(shown, made("continuation:new", "project-state:new", "stretch:new"));
  expect(merged?.map(({ title }) => title)).toEqual(["old", "new", "old"]);
  // This asks for the same array, not an equal one, because the hook compares references to decide
  // whether to set its state.
  expect(mergePromptSuggestions(shown, made("stretch:new"))).toBe(shown);
  expect(mergePromptSuggestions(shown, null)).toBe(shown);
});

it("forgets the project whose suggestions came longest ago", () => {
  const { setResult, applyUpdate } = usePromptSuggestionStore.getState();
  for (let project = 0; project < 50; project++)
    setResult(`/${project}`, { suggestions: null, isGenerating: false });
  // The update moves /0 to the end. That leaves /1 as the oldest, so it goes when /50 arrives as
  // the 51st project.
  applyUpdate({ projectPath: "/0", suggestions: made("stretch:a") });
  setResult("/50", { suggestions: null, isGenerating: true });
  const { byProject } = usePromptSuggestionStore.getState();
  expect([byProject.size, byProject.has("/0"), byProject.has("/1")]).toEqual([50, true, false]);
});

it("keeps the project on this machine while the chosen model's server can't be reached", () => {
  const chosen = { provider_id: LOCAL_PROVIDER.id, model_id: "local-0123456789abcdef" };
  useGlobalStore.setState({
    providers: [LOCAL_PROVIDER],
    defaultMainModelPreset: chosen as ModelPreset,
  });
  expect(isActiveProviderLocal()).toBe(true);
});
