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

/** The package's object for a model. The last one is kept: to make it would cost each round a millisecond. */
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

/** Each protocol's package is loaded at its first call, since most starts need none or one. */
async function makeModel(
  { protocol, base }: Route,
  preset: ModelPreset,
  includeUsage: boolean,
): Promise<LanguageModelV3> {
  const settings = { baseURL: base, apiKey: preset.apiKey ?? "", fetch: answerFetch as typeof fetch };
  switch (protocol) {
    case "anthropic-messages": {
      const { createAnthropic } = await import("@ai-sdk/anthropic");
      // the vendor takes the key only in its own header, others may want either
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
        // the package looks under this name for the marks that Gemini models want back on their calls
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

/** Some servers tell their token counts as texts, for which the package would throw the answer away. */
const countingFetch: typeof providerFetch = async (address, init) =>
  withLines(await answerFetch(address, init), (line) =>
    line.replace(/("\w+_tokens":\s*)"(\d*)[^"]*"/g, (_all, name, count) => name + (count || null)),
  );

const renameLimit = ({ max_tokens, ...body }: Record<string, unknown>) => ({
  ...body,
  max_completion_tokens: max_tokens,
});
