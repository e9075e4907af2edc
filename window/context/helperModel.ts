import type { ModelPreset } from "../../contract";
import { isLocalPreset, resolveEffectiveMainPreset } from "../catalogue";
import { chatStore } from "../chat";
import { getActiveMergePreset, useGlobalStore } from "../core";

/** The model for side work on a chat's words. */
export const getHelperModel = (
  chatId: string | null | undefined,
  helper = getActiveMergePreset(),
): ModelPreset | null =>
  getHelperBeside(
    chatId ? chatStore.getState().getChatStateBySession(chatId)?.mainModelPreset : null,
    helper,
  );

/**
 * The helper for a chat with this main model. What is said to a model on this machine stays here, so the main
 * model does a helper's work when the helper runs elsewhere.
 */
export function getHelperBeside(
  main: ModelPreset | null | undefined,
  helper = getActiveMergePreset(),
): ModelPreset | null {
  const { providers, apiKeyValidationStatus } = useGlobalStore.getState();
  if (!helper || !isLocalPreset(main, providers) || isLocalPreset(helper, providers)) return helper;
  return resolveEffectiveMainPreset(main, providers, apiKeyValidationStatus).effectivePreset;
}
