/*
 * Builds the shared capability sets on two bases, one for tools only and one with effort levels.
 * Each set spreads its base first, so the fields after it win.
 */
import type { ModelCapabilities } from "../../../contract";

/** Capabilities that many models share. A model's own values override them. */

const TOOLS_ONLY: ModelCapabilities = {
  supportsImage: false,
  supportsPdf: false,
  supportsVideo: false,
  supportsAudio: false,
  supportsReasoning: false,
  supportsStreaming: true,
  supportsToolUse: true,
  supportsJsonMode: false,
  supportsWebSearch: false,
  supportsCodeExecution: false,
};

const EFFORT_LEVELS: ModelCapabilities = {
  ...TOOLS_ONLY,
  supportsImage: true,
  supportsPdf: true,
  supportsReasoning: true,
  reasoningType: "effort-levels",
  allowedReasoningEfforts: ["high", "medium", "low"],
  defaultReasoningEffort: "high",
  supportsJsonMode: true,
  supportsWebSearch: true,
};

/**
 * This and the OpenAI set are the same object, not copies. Changing `EFFORT_LEVELS` changes both,
 * and also Google's set, apart from the fields that it replaces.
 */
export const ANTHROPIC_CAPABILITIES: ModelCapabilities = EFFORT_LEVELS;
export const OPENAI_CAPABILITIES: ModelCapabilities = EFFORT_LEVELS;
export const GOOGLE_CAPABILITIES: ModelCapabilities = {
  ...EFFORT_LEVELS,
  allowedReasoningEfforts: ["high", "low"],
  supportsCodeExecution: true,
};
export const TEXT_TOOLS_CAPABILITIES: ModelCapabilities = TOOLS_ONLY;
/**
 * Reasoning can only be switched here, so no list of allowed efforts is given.
 */
export const DEEPSEEK_CAPABILITIES: ModelCapabilities = {
  ...TOOLS_ONLY,
  supportsReasoning: true,
  reasoningType: "on-off",
  supportsJsonMode: true,
};
export const VANTRE_BASE_CAPABILITIES: ModelCapabilities = {
  ...TOOLS_ONLY,
  supportsImage: true,
  supportsJsonMode: true,
};
/**
 * Builds on the Vantre base, so a change there reaches this set too.
 */
export const VANTRE_VIDEO_CAPABILITIES: ModelCapabilities = {
  ...VANTRE_BASE_CAPABILITIES,
  supportsVideo: true,
};
