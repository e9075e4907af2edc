/*
 * Defines the companion's settings and rebuilds them from a stored value of unknown form. Reading
 * starts from a fresh copy of the defaults and takes over each field that passes its own check, so
 * one bad field doesn't cost the others.
 */
import { isRecord } from "./records";

export const COMPANION_RESPONSE_MODES = ["voice", "text", "either"] as const;
export type CompanionResponseMode = (typeof COMPANION_RESPONSE_MODES)[number];

export interface CompanionConfig {
  enabled: boolean;
  muted: boolean;
  defaultVoice: string;
  responseMode: CompanionResponseMode;
  enableProactiveNudges: boolean;
  enableBackgroundProfiling: boolean;
  enableDestructiveActions: boolean;
  /** ids of actions that the companion may take without asking */
  alwaysAllowedActions: string[];
  cornerRetired: boolean;
}

/**
 * Freezing is shallow, so the list is frozen separately; the cast hides its read-only type.
 */
const DEFAULT_COMPANION_CONFIG: Readonly<CompanionConfig> = Object.freeze({
  enabled: false,
  muted: false,
  defaultVoice: "jess",
  responseMode: "either",
  enableProactiveNudges: true,
  enableBackgroundProfiling: true,
  enableDestructiveActions: false,
  alwaysAllowedActions: Object.freeze([]) as unknown as string[],
  cornerRetired: false,
});

/** An action's id names its area first, as in "settings.open". */
export const isCompanionActionId = (value: unknown): value is string =>
  typeof value === "string" && /^[a-z][a-z\d_-]*(?:\.[a-z][a-z\d_-]*)+$/.test(value);

const SWITCHES = [
  "enabled",
  "muted",
  "enableProactiveNudges",
  "enableBackgroundProfiling",
  "enableDestructiveActions",
  "cornerRetired",
] as const;

/** Completes a stored record; a field of the wrong form keeps its default. */
export function normalizeCompanionConfig(value: unknown): CompanionConfig {
  // The new list keeps callers from sharing the frozen default.
  const config: CompanionConfig = { ...DEFAULT_COMPANION_CONFIG, alwaysAllowedActions: [] };
  if (!isRecord(value)) return config;
  for (const name of SWITCHES) {
    const stored = value[name];
    // Only real booleans count: a stored "false" or 0 leaves the default.
    if (typeof stored === "boolean") config[name] = stored;
  }
  if (typeof value.defaultVoice === "string" && value.defaultVoice) config.defaultVoice = value.defaultVoice;
  config.responseMode =
    COMPANION_RESPONSE_MODES.find((mode) => mode === value.responseMode) ?? config.responseMode;
  const actions = value.alwaysAllowedActions;
  // One entry that isn't a string discards the whole list, leaving it empty.
  if (Array.isArray(actions) && actions.every((action) => typeof action === "string"))
    config.alwaysAllowedActions = [...actions];
  return config;
}
