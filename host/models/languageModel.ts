import type { LanguageModelV3 } from "@ai-sdk/provider";
import type { ModelPreset } from "../../contract";
import { isOpenAIReasoningModel } from "./callOptions";
import { mendResponseEvents } from "./mendResponseEvents";
import { asRefusalIfPlainError } from "./plainError";
import { providerFetch } from "./providerFetch";
import type { Route } from "./route";
import { isServedByAnthropic } from "./vendors";
import { withLines } from "./withLines";

let last: { key: string; model: LanguageModelV3 } | undefined;

/** Returns the AI SDK's object for a model. The last one is kept, since making it takes a millisecond. */
export async function languageModel(
  route: Route,
  preset: ModelPreset,
  includeUsage: boolean,
): Promise<LanguageModelV3> {
  const key = JSON.stringify([
    route.protocol,
    route.base,
    preset.apiKey,
    preset.provider_id,
    preset.model,
    includeUsage,
  ]);
  if (last?.key !== key) last = { key, model: await makeModel(route, preset, includeUsage) };
  return last.model;
}

/** Loads a protocol's package only when it's needed, since the host seldom needs more than one. */
async function makeModel(
  { protocol, base }: Route,
  preset: ModelPreset,
  includeUsage: boolean,
): Promise<LanguageModelV3> {
  const settings = { baseURL: base, apiKey: preset.apiKey ?? "", fetch: answerFetch as typeof fetch };
  switch (protocol) {
    case "anthropic-messages": {
      const { createAnthropic } = await import("@ai-sdk/anthropic");
      // Anthropic accepts the key only in "x-api-key". Other servers may expect it in "Authorization".
      const headers = isServedByAnthropic(preset)
        ? undefined
        : { Authorization: `Bearer ${settings.apiKey}` };
      return createAnthropic({ ...settings, headers })(preset.model);
    }
    case "openai-responses": {
      const { createOpenAI } = await import("@ai-sdk/openai");
      return createOpenAI({ ...settings, fetch: mendingFetch as typeof fetch }).responses(preset.model);
    }
    case "google": {
      const { createGoogleGenerativeAI } = await import("@ai-sdk/google");
      return createGoogleGenerativeAI(settings)(preset.model);
    }
    case "openai-chat-completions": {
      const { createOpenAICompatible } = await import("@ai-sdk/openai-compatible");
      return createOpenAICompatible({
        ...settings,
        fetch: countingFetch as typeof fetch,
        // Gemini models attach a signature, an opaque text, to their tool calls, and need it back in later requests.
        // The package only sends it back if the provider is called "google".
        name: "google",
        includeUsage,
        transformRequestBody: isOpenAIReasoningModel(preset.model) ? renameLimit : undefined,
      })(preset.model);
    }
  }
}

const answerFetch: typeof providerFetch = (address, init) =>
  providerFetch(address, init).then(asRefusalIfPlainError);

const mendingFetch: typeof providerFetch = (address, init) =>
  answerFetch(address, init).then(mendResponseEvents);

/**
 * Some servers send token counts as strings. This turns them into numbers, since the AI SDK would otherwise reject the
 * answer.
 */
const countingFetch: typeof providerFetch = async (address, init) =>
  withLines(await answerFetch(address, init), (line) =>
    line.replace(/("\w+_tokens":\s*)"(\d*)[^"]*"/g, (_all, name, count) => name + (count || null)),
  );

const renameLimit = ({ max_tokens, ...body }: Record<string, unknown>) => ({
  ...body,
  max_completion_tokens: max_tokens,
});
