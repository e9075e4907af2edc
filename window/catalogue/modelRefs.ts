/*
 * Reads model references and reasoning efforts from stored values of unknown shape, and puts an
 * effort into a preset. Unusable input gives null or undefined instead of an error.
 */
import { isRecord, type ModelSelection, type ReasoningEffort } from "../../contract";

/** Earlier versions stored references to models under other field names, so all of these are read. */
const PROVIDER_FIELDS = ["provider_id", "providerId", "provider"] as const;
const MODEL_FIELDS = ["model_id", "modelId", "model"] as const;

const EFFORTS: readonly ReasoningEffort[] = ["max", "xhigh", "high", "medium", "low", "none", "on", "off"];

/**
 * A provider name and a model name are enough here, but `toModelRef` reads only the other fields
 * and returns null for such a value.
 */
export const isModelRefLike = (value: unknown): value is Record<string, unknown> =>
  isRecord(value) &&
  [...PROVIDER_FIELDS, "providerName"].some((field) => field in value) &&
  [...MODEL_FIELDS, "modelName"].some((field) => field in value);

export function toModelRef(value: unknown): ModelSelection | null {
  if (!isModelRefLike(value)) return null;
  const textOf = (fields: readonly string[]): string => {
    // The first field that is neither undefined nor null decides, even if it's empty or not text.
    // So an empty `provider_id` isn't replaced by a filled `providerId`, and the result is null.
    const first = fields
      .map((field) => value[field])
      .find((stored) => stored !== undefined && stored !== null);
    return typeof first === "string" ? first.trim() : "";
  };
  const provider_id = textOf(PROVIDER_FIELDS);
  const model_id = textOf(MODEL_FIELDS);
  return provider_id && model_id ? { provider_id, model_id } : null;
}

export function parseReasoningEffortOverride(
  value: unknown,
): { reasoningEffort: ReasoningEffort } | undefined {
  if (!isRecord(value)) return undefined;
  const stored = value.reasoningEffort ?? value.reasoning_effort;
  // Searching the list drops unknown efforts and gives the result its type without a cast.
  const reasoningEffort = EFFORTS.find((effort) => effort === stored);
  return reasoningEffort && { reasoningEffort };
}

/**
 * "none" and "off" are non-empty texts, so they override the preset's effort too. Without an
 * override the same object is returned.
 */
export const applyReasoningEffort = <Preset extends { reasoning_effort?: ReasoningEffort }>(
  preset: Preset,
  override: { reasoningEffort?: ReasoningEffort } | undefined,
): Preset => (override?.reasoningEffort ? { ...preset, reasoning_effort: override.reasoningEffort } : preset);
