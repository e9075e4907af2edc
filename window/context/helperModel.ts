import type { ModelPreset } from "../../contract";
import { isLocalPreset, resolveEffectiveMainPreset } from "../catalogue";
import { chatStore } from "../chat";
import { getActiveMergePreset, useGlobalStore } from "../core";

/** The model for small tasks that involve a chat's content. */
export const getHelperModel = (
  chatId: string | null | undefined,
  helper = getActiveMergePreset(),
): ModelPreset | null =>
  getHelperBeside(
    chatId ? chatStore.getState().getChatStateBySession(chatId)?.mainModelPreset : null,
    helper,
  );

/**
 * The helper model for a chat with this main model. If the main model runs on this machine and the helper doesn't,
 * the main model is used, since the chat's content must stay on the machine.
 */
export function getHelperBeside(
  main: ModelPreset | null | undefined,
  helper = getActiveMergePreset(),
): ModelPreset | null {
  const { providers, apiKeyValidationStatus } = useGlobalStore.getState();
  if (!helper || !isLocalPreset(main, providers) || isLocalPreset(helper, providers)) return helper;
  return resolveEffectiveMainPreset(main, providers, apiKeyValidationStatus).effectivePreset;
}
