import type { ModelPreset } from "../../../../contract";

export type WireFormat = "anthropic" | "chat-completions";

/** How the provider counts a request's tokens; null where only the host can tell. */
export function pickWireFormat(
  preset: Pick<ModelPreset, "provider_id" | "provider" | "apiEndpoint">,
): WireFormat | null {
  const names = [preset.provider_id, preset.provider].map((name) => name?.toLowerCase());
  if (names.includes("google") || names.includes("openai")) return null;
  if (names.includes("anthropic")) return "anthropic";
  return preset.apiEndpoint?.trim() ? "chat-completions" : null;
}
