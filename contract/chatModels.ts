/*
 * Tells chat models from others, first by their declared output kinds and then by patterns in
 * their names.
 */
import type { ProviderModel } from "./models";

/**
 * Separators around short words prevent matches inside longer ones: "flux-dev" matches, "influx"
 * doesn't.
 */
const NON_CHAT_MODEL_PATTERNS = [
  /embed|mini[-_]?lm|mpnet|(^|[/_-])bge([/_-]|$)|(^|[/_-])(e5|gte)-|(^|[/_-])voyage-/i,
  /rerank|moderation/i,
  /transcri|realtime|(^|[/_.-])(asr|stt|tts|whisper)([/_.-]|$)/i,
  /(^|[/_-])(chat)?gpt-image|(^|[/_.-])(dall-e|imagen|stable-diffusion|sdxl|flux|sora)([/_.-]|$)|(^|[/_-])veo-?\d/i,
];

/** Whether a model answers with text. Models for embeddings, ranking, speech and pictures don't. */
export function isChatModel(
  model: Partial<Pick<ProviderModel, "id" | "name" | "outputModalities">>,
): boolean {
  const { outputModalities } = model;
  // A missing or empty list decides nothing, so the name is checked.
  if (outputModalities?.length && !outputModalities.includes("text")) return false;
  const name = model.name || model.id || "";
  return !NON_CHAT_MODEL_PATTERNS.some((pattern) => pattern.test(name));
}
