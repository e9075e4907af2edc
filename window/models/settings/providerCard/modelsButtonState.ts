/*
 * Decides from a provider's models, address and kind what its models button offers, without
 * touching the store.
 */
import type { ModelProvider } from "../../../../contract";
import { canFetchModels } from "../../../catalogue";

/** What the button for a provider's models does now. */
export type ModelsButtonState =
  | { kind: "hide" | "loading" | "load" }
  | { kind: "show"; count: number }
  | { kind: "disabled"; reason: "noEndpoint" | "noDiscovery" };

export function modelsButtonState(
  provider: ModelProvider,
  { isExpanded, isValidating }: { isExpanded: boolean; isValidating: boolean },
): ModelsButtonState {
  const { models, apiEndpoint, isLocal, isPredefined } = provider;
  // Models come first: a new check doesn't hide a list that is already there.
  if (models.length > 0) return isExpanded ? { kind: "hide" } : { kind: "show", count: models.length };
  // Comes before "load", so a second click can't start another check.
  if (isValidating) return { kind: "loading" };
  if (apiEndpoint.trim() && canFetchModels(provider)) return { kind: "load" };
  // Local and custom providers have an address the user can fill in, so the reason points there.
  return { kind: "disabled", reason: isLocal || !isPredefined ? "noEndpoint" : "noDiscovery" };
}
