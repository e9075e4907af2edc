/*
 * Turns a gateway's answer into token budgets and merges them into a provider's models.
 * `parseModelInfoContextWindows` passes `readModelInfoBudget` to the general list parser, and the
 * resulting map goes to `applyModelInfoBudgets`. Both sides lower-case the model names, so the
 * lookup ignores case. The gateway's numbers take precedence over the model's own, within limits
 * that `withBudget` sets for the reserve.
 */
import { isRecord, type ProviderModel } from "../../contract";
import { defaultCompletionReserve, type TokenBudget } from "./tokenBudget";

/** Reads a gateway's model information: a record whose `data` lists {model_name, model_info}. */

const LARGEST_LISTED_RESERVE = 81_920;

/**
 * Rejects 0, negative numbers, fractions and numeric strings such as "4096", so that callers can
 * fall back with `??`.
 */
export const positiveIntegerOrUndefined = (value: unknown): number | undefined =>
  Number.isInteger(value) && (value as number) > 0 ? (value as number) : undefined;

/** Returns the parsed entries by lower-cased model name. If a name appears twice, the first valid entry counts. */
export function parseModelInfoList<Parsed>(
  response: unknown,
  parse: (info: unknown) => Parsed | undefined | null,
): Map<string, Parsed> {
  const byName = new Map<string, Parsed>();
  const entries = isRecord(response) && Array.isArray(response.data) ? response.data : [];
  for (const entry of entries) {
    if (!isRecord(entry) || typeof entry.model_name !== "string" || !entry.model_name) continue;
    const name = entry.model_name.toLowerCase();
    // A name is taken only once an entry for it has parsed. If the first entry gave nothing, a
    // later one with the same name still gets its turn.
    const parsed = byName.has(name) ? undefined : parse(entry.model_info);
    if (parsed !== undefined && parsed !== null) byName.set(name, parsed);
  }
  return byName;
}

function readModelInfoBudget(info: unknown): TokenBudget | undefined {
  if (!isRecord(info)) return undefined;
  const window =
    positiveIntegerOrUndefined(info.max_input_tokens) ?? positiveIntegerOrUndefined(info.max_tokens);
  const reserve = positiveIntegerOrUndefined(info.max_output_tokens);
  if (window === undefined && reserve === undefined) return undefined;
  return {
    ...(window === undefined ? {} : { max_tokens: window }),
    ...(reserve === undefined ? {} : { max_completion_tokens: reserve }),
  };
}

export const parseModelInfoContextWindows = (response: unknown): Map<string, TokenBudget> =>
  parseModelInfoList(response, readModelInfoBudget);

/** Returns the same array if nothing changed. */
export function applyModelInfoBudgets(
  models: ProviderModel[],
  budgets: ReadonlyMap<string, TokenBudget>,
): ProviderModel[] {
  const updated = models.map((model) => {
    const told = model.name ? budgets.get(model.name.toLowerCase()) : undefined;
    return told ? withBudget(model, told) : model;
  });
  // This comparison by identity works because `withBudget` returns the same object for a model
  // whose numbers stay the same.
  return updated.some((model, index) => model !== models[index]) ? updated : models;
}

function withBudget(model: ProviderModel, told: TokenBudget): ProviderModel {
  const max_tokens = told.max_tokens ?? model.max_tokens;
  // Only the gateway's reserve is capped: 128,000 becomes 81,920, while the model's own value is
  // kept as it is.
  let reserve = told.max_completion_tokens
    ? Math.min(told.max_completion_tokens, LARGEST_LISTED_RESERVE)
    : model.max_completion_tokens;
  // The reserve must stay below the whole window, or no room is left for input. With a window and
  // a reserve of 8192 each, the default for that window replaces the reserve.
  if (max_tokens && reserve && reserve >= max_tokens) reserve = defaultCompletionReserve(max_tokens);
  if (max_tokens === model.max_tokens && reserve === model.max_completion_tokens) return model;
  return { ...model, max_tokens, max_completion_tokens: reserve };
}
