/*
 * Turns a discovered model into a full entry for the hosted provider. The lower-cased name is
 * matched against the catalogue for id, limits and image or video support, and against patterns
 * for display name, rating and reasoning. An unknown name is still accepted, with a warning and
 * without catalogue limits.
 */
import type { ModelCapabilities, ProviderModel } from "../../../contract";
import {
  KNOWN_VANTRE_IDS,
  MODEL_DISPLAY_PATTERNS,
  positiveIntegerOrUndefined,
  VANTRE_BASE_CAPABILITIES,
  VANTRE_IMAGE_MODEL_IDS,
  VANTRE_MODEL_BUDGETS,
  VANTRE_VIDEO_MODEL_IDS,
} from "../../catalogue";
import { LogCategory, logger } from "../../core";

/** Completes a model of the hosted service, whose list has little more than names. */
export function enrichVantreModel({
  temperature,
  top_p,
  reasoning_effort,
  ...model
}: ProviderModel): ProviderModel {
  const name = model.name.toLowerCase();
  const known = KNOWN_VANTRE_IDS.find((id) => id === name);
  // An existing prefix is removed before it is added, so "foo" and "vantre-foo" both become
  // "vantre-foo".
  const id = known ?? `vantre-${name.replace(/^vantre-/, "")}`;
  if (!known)
    logger.warn(
      LogCategory.RENDERER,
      `enrichVantreModel: unknown Vantre alias "${model.name}" → "${id}". Add to KNOWN_VANTRE_IDS if this is a valid alias.`,
    );
  const shown = MODEL_DISPLAY_PATTERNS.find(({ pattern }) => pattern.test(name));
  const limits = known && VANTRE_MODEL_BUDGETS[known];
  // Catalogue entries come after the guesses from the name and can only add support, never take it
  // away.
  const told: Partial<ModelCapabilities> = {
    ...capabilitiesIn(name),
    ...(known && VANTRE_IMAGE_MODEL_IDS.includes(known) && { supportsImage: true }),
    ...(known && VANTRE_VIDEO_MODEL_IDS.includes(known) && { supportsVideo: true }),
  };
  // Sampling values and reasoning effort were taken out of `model` above. Discovery gives every
  // model an effort of "high", so it is put back only where the model reasons. The limits prefer a
  // positive integer from the server over the catalogue's. The fixed id replaces the random one
  // from discovery.
  return {
    ...model,
    ...(limits && {
      max_tokens: positiveIntegerOrUndefined(model.max_tokens) ?? limits.max_tokens,
      max_completion_tokens:
        positiveIntegerOrUndefined(model.max_completion_tokens) ?? limits.max_completion_tokens,
    }),
    deferSamplingToGateway: true,
    id,
    displayName: shown?.displayName ?? (model.displayName || model.name),
    input_cpm: model.input_cpm ?? 0,
    output_cpm: model.output_cpm ?? 0,
    isPredefined: false,
    visionEnabled: told.supportsImage,
    intelligenceRating: shown?.intelligenceRating ?? 3,
    ...(told.supportsReasoning && { reasoning_effort: "high" }),
    supportsReasoningEffort: told.supportsReasoning === true,
    capabilities: { ...VANTRE_BASE_CAPABILITIES, ...told },
  };
}

/**
 * Expects a lower-case name, as the patterns are case-sensitive. "deepseek-v4" gets both reasoning
 * entries, "foo-thinking" only the first, "deepseek-chat" neither. What isn't recognised is left
 * out instead of set to false, so the base capabilities show through.
 */
function capabilitiesIn(name: string): Partial<ModelCapabilities> {
  const repeatsReasoning = name.includes("deepseek") && /reasoner|thinking|deepseek[-_/]?v4/.test(name);
  const reasons = repeatsReasoning || /thinking|reasoning|reasoner/.test(name);
  return {
    ...(reasons && { supportsReasoning: true, reasoningType: "on-off" }),
    ...(repeatsReasoning && { requiresReasoningContentWithToolCalls: true }),
    ...(/vision|vl|multimodal/.test(name) && { supportsImage: true }),
  };
}
