/*
 * Builds the context value that the main window's views share, and runs the window's start-up work
 * beside it. Most values come from the stores, so a change made elsewhere reaches the views too;
 * the merge method, wrap mode, prompts and active chat id are state of this provider. The start
 * runs in stages: the project's helper model is read with the hydration flag at hand, and the host
 * is told of a helper model once that reading is done.
 */
import { createContext, type ReactNode, useCallback, useEffect, useState } from "react";
import type { ModelPreset, ModelProvider } from "../../../contract";
import type { KeyValidationStates } from "../../catalogue";
import {
  appStorage,
  useApiKeyValidationStatus,
  useCurrentProjectPath,
  useProjectStore,
  useProviders,
  useSelectedMergeModelPreset,
  useSetApiKeyValidationStatus,
  useSetProviders,
  useSetSelectedMergeModelPreset,
  useStoreHydration,
  useStoreSync,
} from "../../core";
import { useStableRecord } from "../../kit";
import { needs, type PromptTemplates } from "../needs";
import { loadModelProviders } from "../start/loadModelProviders";
import { selectMainModel, useCurrentChatMainPreset } from "./mainPresets";
import { useModelsOfHost } from "./useModelsOfHost";
import { useProjectHelperModel } from "./useProjectHelperModel";
import { useStoredDescription } from "./useStoredDescription";
import { useStoredKeyChecks } from "./useStoredKeyChecks";

/** The models, the open project and a few settings that most views of the main window read. */
export interface MainContextValue {
  providers: ModelProvider[];
  setProviders(providers: ModelProvider[]): void;
  /** the active chat's main model */
  selectedModelPreset: ModelPreset | null;
  /** sets the model of the active chat and of new chats */
  setSelectedModelPreset(preset: ModelPreset | null): void;
  currentPath: string | null;
  setCurrentPath(path: string | null): void;
  /** the helper model, which does small tasks in the background */
  selectedMergeModelPreset: ModelPreset | null;
  setSelectedMergeModelPreset(preset: ModelPreset | null): void;
  mergeMethod: string;
  setMergeMethod(method: string): void;
  prompts: PromptTemplates;
  setPrompts(prompts: PromptTemplates): void;
  activeChatId: string | null;
  setActiveChatId(chatId: string | null): void;
  apiKeyValidationStatus: KeyValidationStates;
  setApiKeyValidationStatus(states: KeyValidationStates): void;
  /** whether long lines wrap in code and diffs */
  diffWrapMode: boolean;
  setDiffWrapMode(wrap: boolean): void;
}

/**
 * Null marks a missing provider, which `useMainContext` turns into an error.
 */
export const MainStateContext = createContext<MainContextValue | null>(null);

/** Provides the window's models, and loads and checks them while the window starts. */
export function MainStateProvider({ children }: { children: ReactNode }) {
  const { isHydrated } = useStoreHydration();
  useStoreSync();
  // The result gates the next hook: a helper model reported earlier could be an automatic one or
  // belong to the last project.
  const isHelperRead = useProjectHelperModel(isHydrated);
  useModelsOfHost(isHelperRead);
  useStoredKeyChecks(isHydrated);
  useStoredDescription();
  // Runs when the provider mounts, not at each render. `void` drops the promise, because an effect
  // may return nothing but a cleanup function.
  useEffect(() => void loadModelProviders(), []);
  return <MainStateContext value={useMainState()}>{children}</MainStateContext>;
}

function useMainState(): MainContextValue {
  const [mergeMethod, setMergeMethod] = useStoredSetting("mergeMethod", "replace");
  const [diffWrapMode, setDiffWrapMode] = useStoredSetting("diffWrapMode", storedWrapMode);
  // The function itself is passed, so React calls it for the first state. Templates that are
  // connected later don't arrive here by themselves; they need `setPrompts`.
  const [prompts, setPrompts] = useState(needs.promptTemplates);
  const [activeChatId, setActiveChatId] = useState<string | null>(null);
  return useStableRecord({
    providers: useProviders(),
    setProviders: useSetProviders(),
    selectedModelPreset: useCurrentChatMainPreset(),
    setSelectedModelPreset: selectMainModel,
    currentPath: useCurrentProjectPath(),
    setCurrentPath: useProjectStore((state) => state.setCurrentPath),
    selectedMergeModelPreset: useSelectedMergeModelPreset(),
    setSelectedMergeModelPreset: useSetSelectedMergeModelPreset(),
    mergeMethod,
    setMergeMethod,
    prompts,
    setPrompts,
    activeChatId,
    setActiveChatId,
    apiKeyValidationStatus: useApiKeyValidationStatus(),
    setApiKeyValidationStatus: useSetApiKeyValidationStatus(),
    diffWrapMode,
    setDiffWrapMode,
  });
}

/**
 * Only a stored `true` turns wrapping on; a missing entry or another type gives false.
 */
const storedWrapMode = (): boolean => appStorage.getItem("diffWrapMode") === true;

/**
 * State that is also written to the app's storage at each change. It reads nothing back by itself:
 * a caller that wants the stored value passes a function as `initial`, as the wrap mode does.
 */
function useStoredSetting<Value>(name: string, initial: Value | (() => Value)) {
  const [value, setValue] = useState(initial);
  const change = useCallback(
    (next: Value) => {
      // The wrapper keeps React from calling `next` as an updater if the value is itself a
      // function.
      setValue(() => next);
      appStorage.setItem(name, next);
    },
    [name],
  );
  return [value, change] as const;
}
