import type { ModelPreset } from "../../contract";
import { isLocalPreset, resolveEffectiveMainPreset } from "../catalogue";
import { chatStore } from "../chat";
import { getActiveMergePreset, useGlobalStore } from "../core";

/** The model for side work on a chat's words. Those of a chat on this machine stay on it. */
export function getHelperModel(
  chatId: string | null | undefined,
  helper = getActiveMergePreset(),
): ModelPreset | null {
  const { providers, apiKeyValidationStatus } = useGlobalStore.getState();
  const main = chatId ? chatStore.getState().getChatStateBySession(chatId)?.mainModelPreset : null;
  if (!helper || !isLocalPreset(main, providers) || isLocalPreset(helper, providers)) return helper;
  return resolveEffectiveMainPreset(main, providers, apiKeyValidationStatus).effectivePreset;
}
