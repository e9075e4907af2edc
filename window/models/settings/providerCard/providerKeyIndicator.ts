/*
 * Translates a provider and its last check result into what the card shows about the key. The
 * rules run from the most to the least urgent, and the first match wins, so their order is part of
 * the behaviour. It reads no store and returns text keys, which the caller translates, or message
 * text from the check, which is shown as it is.
 */
import type { ModelProvider } from "../../../../contract";
import type { ApiKeyValidationState } from "../../../catalogue";
import type { TextKey } from "../../../i18n";

/** What a provider's card shows about its key: an icon with a tooltip, and a line under the field. */
export interface KeyIndicator {
  kind: "loading" | "valid" | "invalid" | "unverified" | "needsModel" | "none";
  tooltip?: TextKey;
  message?: { tone: "error" | "info"; text?: string; key?: TextKey };
}

const NONE: KeyIndicator = { kind: "none" };
const VALIDATING: KeyIndicator = {
  kind: "loading",
  tooltip: "settings:models.provider.tooltip.validatingApiKey",
};
const VALID: KeyIndicator = { kind: "valid", tooltip: "settings:models.provider.tooltip.validApiKey" };

/**
 * Without a text there is just the icon, with no line under the field.
 */
const invalid = (text: string | undefined): KeyIndicator => ({
  kind: "invalid",
  tooltip: "settings:models.provider.tooltip.invalidApiKey",
  message: text ? { tone: "error", text } : undefined,
});

/** The provider couldn't be reached, so the key's state is unknown. */
const unchecked = (tone: "error" | "info", text: string): KeyIndicator => ({
  kind: "unverified",
  tooltip: "settings:models.provider.tooltip.notChecked",
  message: { tone, text },
});

export function providerKeyIndicator(
  { models, apiEndpoint }: ModelProvider,
  { status, severity, message, isOutage }: ApiKeyValidationState,
  typedKey: string,
): KeyIndicator {
  // A check in progress hides the earlier result, whatever it was.
  if (status === "loading") return VALIDATING;
  // A message counts as a hint only at "info" severity.
  const hint = severity === "info" ? message : undefined;
  // Comes before the status, so even "valid" shows as unverified during an outage. With models the
  // card can still be used, so the tone is mild; without any it is an error.
  if (isOutage && hint) return unchecked(models.length > 0 ? "info" : "error", hint);
  // With models, the status decides, and a hint matters only if the status is neither valid nor
  // invalid.
  if (models.length > 0) {
    if (status === "valid") return VALID;
    if (status === "invalid") return invalid(message);
    if (!hint) return NONE;
    return {
      kind: "unverified",
      tooltip: "settings:models.provider.tooltip.connectionUnverified",
      message: { tone: "info", text: hint },
    };
  }
  // Nothing has been filled in yet, so there is nothing to complain about.
  if (!typedKey.trim() && !apiEndpoint.trim()) return NONE;
  // Without a message, an invalid result falls through to the request for a model. So does a valid
  // one, since a working key is of no use without models.
  if (status === "invalid" && message) return invalid(message);
  return {
    kind: "needsModel",
    tooltip: "settings:models.provider.tooltip.needsModel",
    message: hint
      ? { tone: "info", text: hint }
      : { tone: "info", key: "settings:models.provider.hint.noModelsYet" },
  };
}
