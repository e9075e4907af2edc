/*
 * Turns a model's data into ratings for the table and for sorting. A rating set on the model wins;
 * otherwise cost is placed between the lowest and highest known prices, and missing data gives the
 * average.
 */
import type { ModelProvider, ProviderModel } from "../../../../contract";

/** Ratings are whole numbers from 1 to 5. */

const AVERAGE = 3;

export function intelligenceRating(model: ProviderModel): number {
  const { reasoning_effort: effort, intelligenceRatingByReasoning: ratings } = model;
  const level = effort === "on" ? "high" : effort === "off" ? "none" : effort;
  // The rating for the current effort comes first, then the general one, then 3.
  return (level && ratings?.[level]) || model.intelligenceRating || AVERAGE;
}

type Price = "input_cpm" | "output_cpm";
interface Range {
  low: number;
  high: number;
}

/** The range of all known prices, on a logarithmic scale. */
export interface PriceScale {
  input_cpm: Range;
  output_cpm: Range;
}

export function makePriceScale(providers: readonly ModelProvider[]): PriceScale | null {
  const range = (price: Price): Range => {
    const logs = providers.flatMap(({ models }) =>
      models.flatMap((model) => ((model[price] ?? 0) > 0 ? [Math.log(model[price] as number)] : [])),
    );
    return { low: Math.min(...logs), high: Math.max(...logs) };
  };
  const scale = { input_cpm: range("input_cpm"), output_cpm: range("output_cpm") };
  // Without any positive price, Math.min() of nothing is Infinity. One such range is enough to
  // give up the whole scale.
  return Object.values(scale).every(({ low }) => Number.isFinite(low)) ? scale : null;
}

export function costRating(model: ProviderModel, scale: PriceScale | null): number {
  if (model.costRating) return model.costRating;
  if (!scale || (model.input_cpm === undefined && model.output_cpm === undefined)) return AVERAGE;
  const place = (price: Price): number => {
    const { low, high } = scale[price];
    const cost = model[price] ?? 0;
    // A missing or zero price has no usable logarithm and counts as the middle.
    const at = cost > 0 ? Math.log(cost) : (low + high) / 2;
    // For prices from 1 to 100, a cost of 10 lies halfway: 0.1 + 4.8 / 2 = 2.5, rounded up to 3.
    // Equal ends would divide by zero.
    return low === high ? 2.5 : clamp(0.1 + (4.8 * (at - low)) / (high - low), 0, 5);
  };
  return clamp(Math.ceil((place("input_cpm") + place("output_cpm")) / 2), 1, 5);
}

const clamp = (value: number, low: number, high: number): number => Math.min(Math.max(value, low), high);
