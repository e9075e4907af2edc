import type {
  LanguageModelV3ReasoningPart,
  LanguageModelV3StreamPart,
  SharedV3ProviderMetadata,
} from "@ai-sdk/provider";
import { brokenAnswer } from "./callFailure";
import { ModelCallError, type ModelPart } from "./modelCall";
import type { ProviderState } from "./prompt/providerState";
import { newWireId } from "./prompt/wireId";

/** The parts of a streaming answer, with ids of our own: providers repeat theirs in each answer. */
export async function* readAnswer(
  stream: ReadableStream<LanguageModelV3StreamPart>,
  { stateOwner, toolNames, apiKey }: { stateOwner: string; toolNames: Map<string, string>; apiKey?: string },
): AsyncGenerator<ModelPart> {
  const ids = new Map<string, string>();
  const idOf = (providerId: string): string => {
    const id = ids.get(providerId) ?? newWireId();
    ids.set(providerId, id);
    return id;
  };
  const state: ProviderState = { owner: stateOwner, calls: [] };
  let thoughts = new Map<string, LanguageModelV3ReasoningPart>();
  const think = (id: string, text: string, metadata?: SharedV3ProviderMetadata) => {
    const thought = thoughts.get(id) ?? { type: "reasoning", text: "", providerOptions: {} };
    thought.text += text;
    thought.providerOptions = mergeMetadata(thought.providerOptions, metadata);
    thoughts.set(id, thought);
  };

  for await (const part of stream as AsyncIterable<LanguageModelV3StreamPart>)
    switch (part.type) {
      case "text-delta":
        if (part.delta) yield { type: "text", text: part.delta };
        break;
      case "reasoning-start":
      case "reasoning-end":
        think(part.id, "", part.providerMetadata);
        break;
      case "reasoning-delta":
        think(part.id, part.delta, part.providerMetadata);
        if (part.delta) yield { type: "reasoning", text: part.delta };
        break;
      case "tool-input-start":
        yield { type: "tool-start", id: idOf(part.id), name: toolNames.get(part.toolName) ?? part.toolName };
        break;
      case "tool-input-delta":
        yield { type: "tool-arguments", id: idOf(part.id), text: part.delta };
        break;
      case "tool-call": {
        state.calls.push({ thoughtBefore: [...thoughts.values()], options: part.providerMetadata });
        thoughts = new Map();
        yield {
          type: "tool-call",
          id: idOf(part.toolCallId),
          name: toolNames.get(part.toolName) ?? part.toolName,
          input: readInput(part.input),
        };
        // the next call may carry the same id
        ids.delete(part.toolCallId);
        break;
      }
      case "error":
        throw brokenAnswer(part.error, apiKey);
      case "finish": {
        const { unified, raw } = part.finishReason;
        if (unified === "other" && raw === undefined) throw brokenOff();
        const { inputTokens, outputTokens } = part.usage;
        yield {
          type: "finish",
          reason: unified === "other" || unified === "error" ? (raw ?? unified) : unified,
          usage: {
            inputTokens: inputTokens.total,
            outputTokens: outputTokens.total,
            cachedInputTokens: inputTokens.cacheRead,
          },
          providerState: state.calls.length ? state : undefined,
        };
        return;
      }
    }
  throw brokenOff();
}

/** The connection closed in good order, but before the answer's end. */
const brokenOff = () =>
  new ModelCallError("premature close: the provider ended the answer before its end", {
    connectionLost: true,
  });

function mergeMetadata(
  known: SharedV3ProviderMetadata = {},
  more: SharedV3ProviderMetadata = {},
): SharedV3ProviderMetadata {
  const merged = { ...known };
  for (const [provider, values] of Object.entries(more))
    merged[provider] = { ...merged[provider], ...values };
  return merged;
}

function readInput(text: string): Record<string, unknown> | null {
  if (!text.trim()) return {};
  try {
    const input = JSON.parse(text);
    return input && typeof input === "object" && !Array.isArray(input) ? input : null;
  } catch {
    return null;
  }
}
