/*
 * Takes the protocol detected during a response into the settings of the model concerned. Most of
 * it is reasons to do nothing: no detection, incomplete data, an unknown model or nothing to
 * change.
 */
import type { LLMResponseEvent } from "../../../contract";
import { useGlobalStore } from "../../core";

/** Stores the protocol that was detected for a model, unless the user has chosen one. */
export function noteModelCompatibility({ modelCompatibilityDetected: detected }: LLMResponseEvent): void {
  if (!detected) return;
  const { providerId, modelId, apiCompatibility } = detected;
  // The values come with a response event, so their types are checked at run time before they
  // reach the settings.
  if (![providerId, modelId, apiCompatibility].every((value) => typeof value === "string")) return;
  const { providers, updateModelOnProvider } = useGlobalStore.getState();
  const model = providers.find(({ id }) => id === providerId)?.models.find(({ id }) => id === modelId);
  // Skipping an equal value avoids a store update for each response that reports the same
  // protocol.
  if (!model || model.apiCompatibilitySource === "user" || model.apiCompatibility === apiCompatibility)
    return;
  updateModelOnProvider(providerId, modelId, { apiCompatibility, apiCompatibilitySource: "auto" });
}
