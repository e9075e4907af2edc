import type { ModelPreset } from "../../../../contract";
import { isLocalPreset, isSamePresetIdentity } from "../../../catalogue";
import { chatStore } from "../../../chat";
import { getActiveMainPreset, getActiveMergePreset, useGlobalStore } from "../../../core";
import type { LLMRequestOptions } from "./types";

/** The chat's own model replaces a helper model that fails at a small task. A turn's model is never replaced. */
export function standInFor({
  modelPreset,
  chatId = modelPreset?.helpsChatId,
  assistantMsgId,
  disableTools,
}: LLMRequestOptions): ModelPreset | null {
  if (!disableTools || assistantMsgId) return null;
  const { providers, selectedMergeModelPreset } = useGlobalStore.getState();
  const helpers = [selectedMergeModelPreset, getActiveMergePreset()];
  if (!helpers.some((helper) => isSamePresetIdentity(modelPreset, helper))) return null;
  const chats = chatStore.getState();
  const ownerId = chatId ?? chats._activeSessionId;
  const own = (ownerId && chats.getChatStateBySession(ownerId)?.mainModelPreset) || getActiveMainPreset();
  // If a task doesn't name its chat, the active chat is only a guess. So its text isn't passed on from a
  // model on this machine to one elsewhere.
  const leavesMachine = !chatId && isLocalPreset(modelPreset, providers) && !isLocalPreset(own, providers);
  return leavesMachine || isSamePresetIdentity(modelPreset, own) ? null : own;
}
