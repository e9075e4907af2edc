import type { ProviderMessage } from "../../../../contract";

const MARKER = "<context>";

/** Text before the marker becomes the system message. The rest, or a text without marker, is the user's. */
export function splitPrompt(prompt: string): ProviderMessage[] {
  const at = prompt.indexOf(MARKER);
  if (at < 0) return [{ role: "user", content: prompt.trim() }];
  const system = prompt.slice(0, at).trim();
  const user = prompt.slice(at + MARKER.length).trim();
  return [...(system ? [{ role: "system" as const, content: system }] : []), { role: "user", content: user }];
}
