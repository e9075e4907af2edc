import type { LocalEngineReason } from "../localModels";

export type UnavailabilityReason =
  "provider_not_found" | "model_not_found" | "api_key_removed" | "not_chat_model" | LocalEngineReason;

const MESSAGES: Partial<Record<string, string>> = {
  provider_not_found: "Provider removed",
  model_not_found: "Model deprecated or removed",
  api_key_removed: "API key removed",
  local_engine_stopped: "Local engine stopped — start it to use this model",
  local_engine_starting: "Local engine starting…",
} satisfies Partial<Record<UnavailabilityReason, string>>;

export const getUnavailabilityReasonMessage = (reason: string | null | undefined): string =>
  MESSAGES[reason ?? ""] ?? "Model unavailable";
