import type {
  LanguageModelV3ReasoningPart,
  LanguageModelV3StreamPart,
  SharedV3ProviderMetadata,
} from "@ai-sdk/provider";
import { type ChatReasoning, gatherChatReasoning } from "./chatReasoning";
import type { Reader } from "./reader";

/** What must be sent back to the provider with an earlier answer, such as signed reasoning. */
export interface ProviderState {
  /** the model that wrote the answer; no other model gets this state */
  owner: string;
  /** what belongs to each tool call, by the call's id */
  calls: Record<string, CallState>;
  chatReasoning: ChatReasoning;
  texts: SaidText[];
}

/** One of the answer's texts. Some models give each text a phase, which marks it as a remark or as the final answer. */
export interface SaidText {
  length: number;
  phase?: string;
}

interface CallState {
  thoughtBefore: LanguageModelV3ReasoningPart[];
  options?: SharedV3ProviderMetadata;
}

export function stateFor(state: unknown, reader: Reader): ProviderState | undefined {
  const known = state as ProviderState | undefined;
  return known?.owner === reader.stateOwner ? known : undefined;
}

type ReasoningStreamPart = Extract<LanguageModelV3StreamPart, { type: `reasoning-${string}` }>;

type TextStreamPart = Extract<LanguageModelV3StreamPart, { type: `text-${string}` }>;

export class StateCollector {
  readonly state: ProviderState;
  private thoughts = new Map<string, LanguageModelV3ReasoningPart>();

  constructor(owner: string) {
    this.state = { owner, calls: {}, chatReasoning: {}, texts: [] };
  }

  chunk(raw: unknown): void {
    gatherChatReasoning(this.state.chatReasoning, raw);
  }

  say(part: TextStreamPart): void {
    const { texts } = this.state;
    if (part.type === "text-start" || !texts.length) texts.push({ length: 0 });
    const text = texts[texts.length - 1];
    if (part.type === "text-delta") text.length += part.delta.length;
    const phase = part.providerMetadata?.openai?.phase;
    if (typeof phase === "string") text.phase = phase;
  }

  /**
   * Reasoning arrives in several parts. This adds a part to the reasoning that it belongs to. The provider's signature
   * can come with any of the parts.
   */
  think(part: ReasoningStreamPart): void {
    const thought = this.thoughts.get(part.id) ?? { type: "reasoning", text: "", providerOptions: {} };
    this.thoughts.set(part.id, thought);
    if (part.type === "reasoning-delta") thought.text += part.delta;
    for (const [provider, values] of Object.entries(part.providerMetadata ?? {}))
      thought.providerOptions = {
        ...thought.providerOptions,
        [provider]: { ...thought.providerOptions?.[provider], ...values },
      };
  }

  call(id: string, options?: SharedV3ProviderMetadata): void {
    this.state.calls[id] = { thoughtBefore: [...this.thoughts.values()], options };
    this.thoughts = new Map();
  }
}
