import { i18n, type TextKey } from "../../i18n";
import type { LocalEngineReason } from "../localModels";

export type UnavailabilityReason =
  "provider_not_found" | "model_not_found" | "api_key_removed" | "not_chat_model" | LocalEngineReason;

const MESSAGES: Partial<Record<string, TextKey>> = {
  provider_not_found: "chat:modelSelector.reason.providerRemoved",
  model_not_found: "chat:modelSelector.reason.modelRemoved",
  api_key_removed: "chat:modelSelector.reason.keyRemoved",
  local_engine_stopped: "chat:modelSelector.reason.namedEngineStopped",
  local_engine_starting: "chat:modelSelector.reason.namedEngineStarting",
  local_model_uninstalled: "chat:modelSelector.reason.localModelUninstalled",
} satisfies Partial<Record<UnavailabilityReason, TextKey>>;

export const getUnavailabilityReasonMessage = (reason: string | null | undefined): string =>
  i18n.t(MESSAGES[reason ?? ""] ?? "chat:modelSelector.reason.unavailable");
