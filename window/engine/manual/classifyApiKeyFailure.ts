import { isRegionBlockedError } from "../../context";
import { useGlobalStore } from "../../core";

/** Errors that say "denied" although the API key is fine, so a new key wouldn't help. */
const DENIALS = [
  /\b(?:model|endpoint|resource|deployment)\b[^.\n]{0,40}\bdenied\b/i,
  /\bdenied\b[^.\n]{0,40}\b(?:model|endpoint|resource|deployment)\b/i,
  /\bdenied\b[^.\n]{0,60}\b(?:firewall|allowlist|policy|virtual\s+network|network\s+rules|ip\s+address)\b/i,
];
const KEY_FAILURES = [
  /\b(?:401|unauthorized|access\s+denied|not\s+authorized)\b/i,
  /\bauthentication\b[^.\n]{0,20}\bfailed\b/i,
  /\b(?:invalid|incorrect)\b[^.\n]{0,20}\bapi\s*key\b/i,
  /\bapi\s*key\b[^.\n]{0,20}\b(?:invalid|(?:is\s+)?not\s+valid)\b/i,
  /\bpermission\b[^.\n]{0,20}\bdenied\b/i,
];
const LONGEST_REASON = 100;

/** Returns the text to show for an error. If it says that the API key is wrong, the settings show that too. */
export function classifyApiKeyFailure(
  errorText: string,
  provider: { id: string; name: string } | undefined,
): string {
  const matches = (patterns: RegExp[]) => patterns.some((pattern) => pattern.test(errorText));
  if (!provider || isRegionBlockedError(errorText) || matches(DENIALS) || !matches(KEY_FAILURES))
    return errorText;
  useGlobalStore.getState().updateApiKeyValidationStatus(provider.id, {
    status: "invalid",
    message: `API key validation failed: ${errorText.slice(0, LONGEST_REASON)}`,
  });
  return `API key invalid for ${provider.name}. Please update your API key in Settings > Models.`;
}
