/*
 * Decides which model writes a chat's summaries. The chat's chosen main model is resolved against
 * the current providers, then compared with the active merge preset, which acts as the helper.
 * Privacy comes before size: a local main model is kept even if a hosted helper has a larger
 * window. The result can be null if neither model exists.
 */
import type { ModelPreset, ModelProvider } from "../../../../contract";
import {
  getUsableInputWindow,
  isLocalPreset,
  resolveEffectiveMainPreset,
  withLowestReasoningEffort,
} from "../../../catalogue";
import { useChatStore } from "../../../chat";
import { getActiveMergePreset, LogCategory, logger, useGlobalStore } from "../../../core";

type Preset = ModelPreset | null | undefined;

/**
 * A missing preset counts as 0, so it can be compared and logged like the others.
 */
const usableWindow = (preset: Preset): number => (preset ? getUsableInputWindow(preset) : 0);

/** The helper model writes summaries, unless the main model has a larger window or only the main model is local. */
export function chooseCompactionModel(
  helper: Preset,
  main: Preset,
  providers: readonly ModelProvider[],
): ModelPreset | null {
  const isPrivate = isLocalPreset(main, providers) && helper && !isLocalPreset(helper, providers);
  // The comparison is strict, so the helper is kept when both windows are equal.
  const isLarger = Boolean(helper && main) && usableWindow(main) > usableWindow(helper);
  if (isPrivate)
    logger.info(
      LogCategory.CHAT,
      "[Compaction] main model is local; a hosted helper is not a candidate — compacting on the local model",
    );
  // The fallback covers a missing helper, for which both conditions are false.
  const chosen = (isPrivate || isLarger ? main : helper) ?? main;
  logger.info(LogCategory.CHAT, "[Compaction] model choice {}", {
    chosen: chosen?.model ?? chosen?.model_id ?? null,
    helperUsable: usableWindow(helper),
    mainUsable: usableWindow(main),
    upgraded: !isPrivate && isLarger,
  });
  return chosen ? withLowestReasoningEffort(chosen) : null;
}

export interface CompactionModels {
  /** the model that writes summaries */
  preset: ModelPreset | null;
  mainPreset: ModelPreset | null;
}

export function resolveCompactionModels(chatId: string): CompactionModels {
  const { providers, apiKeyValidationStatus } = useGlobalStore.getState();
  const chosen = useChatStore.getState().getChatStateBySession(chatId)?.mainModelPreset;
  const mainPreset = resolveEffectiveMainPreset(chosen, providers, apiKeyValidationStatus).effectivePreset;
  const preset = chooseCompactionModel(getActiveMergePreset(), mainPreset, providers);
  // The chat's id is put on a copy, so the shared preset stays unchanged. A null preset stays
  // null.
  return { preset: preset && { ...preset, helpsChatId: chatId }, mainPreset };
}

export const resolveCompactionModelPreset = (chatId: string): ModelPreset | null =>
  resolveCompactionModels(chatId).preset;
