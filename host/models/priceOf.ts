/*
 * Turns token counts into a cost; an amount reported by the provider, even 0, goes before the
 * preset's prices per million tokens.
 */
import type { ModelPreset } from "../../contract";
import type { ModelUsage } from "./modelCall";
import { habitsOf } from "./vendors";

/** In dollars. Undefined if the provider didn't report the price and the preset contains no prices. */
export function priceOf(usage: ModelUsage, preset: ModelPreset): number | undefined {
  if (usage.cost !== undefined) return usage.cost;
  const { input_cpm: input, output_cpm: output } = preset;
  if (input == null && output == null) return undefined;
  const {
    inputTokens = 0,
    outputTokens = 0,
    cachedInputTokens: read = 0,
    cacheWriteTokens: written = 0,
  } = usage;
  const { cacheReadPrice, cacheWritePrice } = habitsOf(preset);
  // Cached tokens count by a factor: of 1000 input tokens, 800 read at 0.1 leave 200 + 80 = 280 to
  // pay.
  const paidInput =
    Math.max(0, inputTokens - read - written) + read * cacheReadPrice + written * cacheWritePrice;
  return (paidInput * (input ?? 0) + outputTokens * (output ?? 0)) / 1_000_000;
}
