/*
 * Expands compact table rows into model records, filling in defaults that a provider's models
 * share.
 */
import type { ProviderModel } from "../../../contract";

export type ModelRow = [
  id: string,
  name: string,
  displayName: string,
  tokens: [window: number, answer: number],
  dollarsPerMillion: [input: number, output: number],
  intelligenceRating: number,
  own?: Partial<ProviderModel>,
];

/**
 * Later spreads win: own overrides common, and both override the columns. Tokens [64_000, 4096]
 * become max_tokens 64_000 and max_completion_tokens 4096.
 */
export const describeModels = (common: Partial<ProviderModel>, rows: ModelRow[]): ProviderModel[] =>
  rows.map(([id, name, displayName, tokens, dollarsPerMillion, intelligenceRating, own]) => ({
    id,
    name,
    displayName,
    max_tokens: tokens[0],
    max_completion_tokens: tokens[1],
    input_cpm: dollarsPerMillion[0],
    output_cpm: dollarsPerMillion[1],
    intelligenceRating,
    ...common,
    ...own,
  }));
