import type { ProviderMessage } from "../../../../contract";

const MARKER = "<context>";

/**
 * The text before the marker becomes the system message, the rest the user's. Without a marker, all of it is the
 * user's.
 */
export function splitPrompt(prompt: string): ProviderMessage[] {
  const at = prompt.indexOf(MARKER);
  if (at < 0) return [{ role: "user", content: prompt.trim() }];
  const system = prompt.slice(0, at).trim();
  const user = prompt.slice(at + MARKER.length).trim();
  return [...(system ? [{ role: "system" as const, content: system }] : []), { role: "user", content: user }];
}
