import type { LanguageModelV3CallOptions, LanguageModelV3Prompt } from "@ai-sdk/provider";
import { answerLimit, type ModelPreset } from "../../contract";
import type { Extra } from "./extras";
import type { Protocol } from "./protocol";
import { reasoningOptions } from "./reasoningOptions";
import { isServedByAnthropic } from "./vendors";

type Options = Pick<
  LanguageModelV3CallOptions,
  "maxOutputTokens" | "temperature" | "topP" | "providerOptions"
>;

export interface Asked {
  preset: ModelPreset;
  protocol: Protocol;
  prompt: LanguageModelV3Prompt;
  refused: Set<Extra>;
}

export function callOptions(asked: Asked, maxOutputTokens = limitOf(asked)): Options {
  const { preset, protocol, refused } = asked;
  const { options, budget = 0 } = reasoningOptions(asked, maxOutputTokens);
  return {
    ...(refused.has("sampling") ? {} : samplingOptions(preset)),
    // The AI SDK adds the tokens for thinking (`budget`) to this limit, so they are subtracted here.
    maxOutputTokens: maxOutputTokens && maxOutputTokens - budget,
    providerOptions: {
      [OPTION_KEYS[protocol]]: {
        ...options,
        // Stops the AI SDK from adding `eager_input_streaming` to tools. Servers other than Anthropic's may refuse it.
        ...(protocol === "anthropic-messages" && !isServedByAnthropic(preset) && { toolStreaming: false }),
      },
    },
  };
}

const OPTION_KEYS: Record<Protocol, string> = {
  "anthropic-messages": "anthropic",
  "openai-responses": "openai",
  "openai-chat-completions": "openaiCompatible",
  google: "google",
};

/** The output limit for unknown models, since the AI SDK's default is too short to write a file. */
const UNKNOWN_LIMIT = 32_000;

const limitOf = ({ preset, protocol }: Asked): number | undefined =>
  answerLimit(preset) ??
  (protocol === "anthropic-messages" && !isServedByAnthropic(preset) ? UNKNOWN_LIMIT : undefined);

/** The output limit for small tasks, such as writing a title, with room for a little reasoning. */
export const shortAnswerLimit = (preset: ModelPreset): number => Math.min(answerLimit(preset) ?? 4096, 4096);

/** OpenAI's reasoning models refuse sampling settings, such as the temperature, whichever server runs the model. */
export const isOpenAIReasoningModel = (model: string): boolean =>
  /(^|\/)(o\d|gpt-[5-9])(?!.*chat)/i.test(model);

function samplingOptions(preset: ModelPreset): Options {
  if (preset.deferSamplingToGateway || isOpenAIReasoningModel(preset.model)) return {};
  return { temperature: preset.temperature, topP: preset.top_p };
}
