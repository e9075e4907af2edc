import { type ModelPreset, VIDEO_PROVIDER_ID } from "../../contract";
import type { Protocol } from "./protocol";

/** What sets a vendor or a family of models apart from the others. */
export interface Habits {
  /** the only protocol to use with the vendor */
  protocol?: Protocol;
  /** price of an input token that is read from the provider's cache, as a multiple of the usual price */
  cacheReadPrice: number;
  /** the same for a token that is written to the cache */
  cacheWritePrice: number;
  /** the model refuses a request in which its own earlier answers lack their reasoning */
  demandsReasoning?: boolean;
  /** the model understands only tool call ids like "functions.Read:0" */
  numbersCalls?: boolean;
  /** in a request, a text of the assistant must stand between a tool's result and the user's next message */
  answersResults?: boolean;
  /**
   * The model marks each text as a remark or as the final answer. It stops too early if we send its texts back without
   * these marks.
   */
  hasPhases?: boolean;
}

const ANTHROPIC = "1";
const OPENAI = "2";
const OPENROUTER = "3";
const CEREBRAS = "8";
const DEEPSEEK = "9";

/** Whether Anthropic itself serves the model, and not another server with the same protocol. */
export const isServedByAnthropic = ({ provider_id }: Pick<ModelPreset, "provider_id">): boolean =>
  provider_id === ANTHROPIC;

const VENDORS: Record<string, Partial<Habits> | undefined> = {
  [ANTHROPIC]: { protocol: "anthropic-messages" },
  [OPENAI]: { protocol: "openai-responses" },
  [VIDEO_PROVIDER_ID]: { protocol: "google" },
  [OPENROUTER]: { protocol: "openai-chat-completions" },
  [CEREBRAS]: { protocol: "openai-chat-completions", cacheReadPrice: 1, demandsReasoning: false },
  [DEEPSEEK]: { protocol: "openai-chat-completions" },
  vantre: { protocol: "openai-chat-completions" },
};

/** Habits of model families, by the model's name. All matching rows count, and later rows override earlier ones. */
const FAMILIES: [RegExp, Partial<Habits>][] = [
  [/claude/i, { cacheReadPrice: 0.1, cacheWritePrice: 1.25 }],
  [/(^|\/)(gpt-4o|o1|o3-mini)/i, { cacheReadPrice: 0.5 }],
  [/(^|\/)(gpt-4\.1|o3(?!-mini)|o4)/i, { cacheReadPrice: 0.25 }],
  [/(^|\/)gpt-[5-9]/i, { cacheReadPrice: 0.1 }],
  [/(^|\/)gpt-(5\.3-codex|5\.[4-9]|[6-9])/i, { hasPhases: true }],
  [/gemini/i, { cacheReadPrice: 0.1 }],
  [/deepseek/i, { cacheReadPrice: 0.1 }],
  [/deepseek-(reasoner|v3\.2|v[4-9])/i, { demandsReasoning: true }],
  [/kimi/i, { cacheReadPrice: 0.2, numbersCalls: true }],
  [/kimi-k(2-thinking|2\.[5-9]|[3-9])/i, { demandsReasoning: true }],
  [/grok/i, { cacheReadPrice: 0.25 }],
  [/mistral|mixtral|codestral|devstral|magistral/i, { answersResults: true }],
  [/glm|minimax|qwen/i, { cacheReadPrice: 0.2 }],
];

/** Without a known discount, a cached token costs as much as any other. */
const PLAIN: Habits = { cacheReadPrice: 1, cacheWritePrice: 1 };

export const habitsOf = ({ provider_id, model }: Pick<ModelPreset, "provider_id" | "model">): Habits =>
  Object.assign(
    { ...PLAIN },
    ...FAMILIES.filter(([name]) => name.test(model)).map(([, habits]) => habits),
    VENDORS[provider_id],
  );
