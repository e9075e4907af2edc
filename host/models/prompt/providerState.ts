import type { LanguageModelV3ReasoningPart, SharedV3ProviderMetadata } from "@ai-sdk/provider";
import type { Reader } from "./reader";

/**
 * What a provider wants back with an answer in the next round: its signed or encrypted reasoning, and its
 * marks on tool calls. It belongs to the answer's calls by their order, since ids are rewritten.
 */
export interface ProviderState {
  owner: string;
  calls: { thoughtBefore: LanguageModelV3ReasoningPart[]; options?: SharedV3ProviderMetadata }[];
}

export function stateFor(state: unknown, reader: Reader): ProviderState | undefined {
  const known = state as ProviderState | undefined;
  return known?.owner === reader.stateOwner ? known : undefined;
}
