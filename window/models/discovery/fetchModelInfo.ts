/*
 * Asks the host for a gateway's model information and turns the one answer into two maps, prices
 * and context windows. Failure isn't reported to the caller, who just finds nothing to apply.
 */
import { isRecord, type ProviderModel } from "../../../contract";
import { parseModelInfoContextWindows, parseModelInfoList, type TokenBudget } from "../../catalogue";

type ModelPricing = Pick<ProviderModel, "input_cpm" | "output_cpm">;

/** Prices and context windows that a gateway reports, by lower-cased model name. */
export interface ModelInfo {
  pricing: Map<string, ModelPricing>;
  contextWindows: Map<string, TokenBudget>;
}

/** Both maps are empty when the gateway reports nothing or can't be reached. */
export async function fetchModelInfo(endpoint: string, apiKey?: string): Promise<ModelInfo> {
  // Without a host the listing is undefined, and after a failed call it is null; both go to the
  // parsers like any other answer.
  const listing = await window.hostAPI?.readModelInfo(endpoint, apiKey).catch(() => null);
  return {
    pricing: parseModelInfoList(listing, readModelInfoPricing),
    contextWindows: parseModelInfoContextWindows(listing),
  };
}

function readModelInfoPricing(info: unknown): ModelPricing | undefined {
  if (!isRecord(info)) return undefined;
  const input_cpm = perMillion(info.input_cost_per_token);
  const output_cpm = perMillion(info.output_cost_per_token);
  if (input_cpm === undefined && output_cpm === undefined) return undefined;
  // An unknown price is left out rather than set to undefined, because the result is spread over a
  // model and would otherwise erase the price it has.
  return { ...(input_cpm && { input_cpm }), ...(output_cpm && { output_cpm }) };
}

/**
 * A cost of 0.0000005 per token becomes 0.5. Zero, negative, infinite and non-numeric costs all
 * count as unknown.
 */
const perMillion = (cost: unknown): number | undefined =>
  Number.isFinite(cost) && (cost as number) > 0 ? (cost as number) * 1_000_000 : undefined;
