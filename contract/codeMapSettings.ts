import type { ModelSelection } from "./models";
import { isRecord } from "./records";

export interface CodeMapSettings {
  /** the model that names the parts of the map */
  namingModel: ModelSelection | null;
  dailyLimitUsd: number;
  autoBuild: boolean;
}

const DEFAULT_DAILY_LIMIT_USD = 0.25;
const MAX_DAILY_LIMIT_USD = 100;

export function normalizeModelSelection(value: unknown): ModelSelection | null {
  if (!isRecord(value)) return null;
  const { provider_id, model_id } = value;
  const areTexts = typeof provider_id === "string" && typeof model_id === "string";
  return areTexts && provider_id && model_id ? { provider_id, model_id } : null;
}

/** Rounds to whole cents. A positive amount stays at least one cent. */
export function roundUsdLimit(amount: number): number {
  if (!(amount > 0)) return 0;
  return Math.max(1, Math.round(100 * Math.min(amount, MAX_DAILY_LIMIT_USD))) / 100;
}

export const normalizeDailyLimitUsd = (value: unknown): number =>
  Number.isFinite(value) ? roundUsdLimit(value as number) : DEFAULT_DAILY_LIMIT_USD;

/** Reads these settings from the preferences, where each one is a separate field. */
export function normalizeCodeMapSettings(preferences: unknown): CodeMapSettings {
  const stored = isRecord(preferences) ? preferences : {};
  return {
    namingModel: normalizeModelSelection(stored.codeMapNamingModel),
    dailyLimitUsd: normalizeDailyLimitUsd(stored.codeMapDailyLimitUsd),
    autoBuild: stored.codeMapAutoBuild !== false,
  };
}
