import { defaultCompletionReserve, getUsableInputWindow, isPositive, type TokenBudget } from "../../contract";
import { formatDecimal } from "../i18n";
import { VANTRE_MODEL_BUDGETS, type VantreModelId } from "./vantreModels";

export { defaultCompletionReserve, getUsableInputWindow, type TokenBudget };

export type BudgetCheck =
  | { kind: "ok" }
  | { kind: "clamped"; max_tokens: number; max_completion_tokens: number; clampedFrom?: number }
  | { kind: "unusable"; usableWindow: number };

/** Larger numbers can't be right and are ignored. */
const MAX_TOKEN_COUNT = 20_000_000;
const SMALLEST_USEFUL_RESERVE = 4096;
const UNKNOWN_WINDOW = 60_000;

/**
 * Checks that the tokens reserved for the reply (`max_completion_tokens`) leave room in the context window
 * (`max_tokens`), and otherwise reduces them if possible.
 */
export function checkModelBudget(max_tokens?: number, max_completion_tokens?: number): BudgetCheck {
  if (getUsableInputWindow({ max_tokens, max_completion_tokens }) > 0) return { kind: "ok" };
  const byDefault = defaultCompletionReserve(max_tokens);
  if (max_tokens === undefined || byDefault === undefined) return { kind: "unusable", usableWindow: 0 };
  const reserve = isPositive(max_completion_tokens) ? Math.min(max_completion_tokens, byDefault) : byDefault;
  if (reserve < SMALLEST_USEFUL_RESERVE || reserve >= max_tokens)
    return { kind: "unusable", usableWindow: 0 };
  return {
    kind: "clamped",
    max_tokens,
    max_completion_tokens: reserve,
    ...(max_completion_tokens === undefined ? {} : { clampedFrom: max_completion_tokens }),
  };
}

const defaultBudgetForModel = (modelId?: string): Required<TokenBudget> | undefined => {
  const id = modelId?.toLowerCase() ?? "";
  return Object.hasOwn(VANTRE_MODEL_BUDGETS, id) ? VANTRE_MODEL_BUDGETS[id as VantreModelId] : undefined;
};

export const resolveMaxTokens = (window: number | undefined, modelName?: string): number =>
  isPositive(window) ? window : (defaultBudgetForModel(modelName)?.max_tokens ?? UNKNOWN_WINDOW);

export function sanitizeTokenCount(value: unknown): number | undefined {
  const count = Number.isFinite(value) ? Math.floor(value as number) : 0;
  return count > 0 && count <= MAX_TOKEN_COUNT ? count : undefined;
}

export const halveTokenBudget = (count: number | undefined): number | undefined =>
  isPositive(count) ? Math.floor(count / 2) : undefined;

/** Formats a number of tokens, as in "1.2m", "12k" or "950". */
export function formatTokenCount(count: number): string {
  const known = Number.isFinite(count) ? count : 0;
  if (known >= 1_000_000) return `${formatDecimal(known / 1_000_000, 1)}m`;
  return known >= 1000 ? `${Math.floor(known / 1000)}k` : String(Math.floor(known));
}
