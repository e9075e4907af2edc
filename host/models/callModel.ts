import type { LanguageModelV3StreamResult } from "@ai-sdk/provider";
import { callFailure } from "./callFailure";
import { callOptions } from "./callOptions";
import { languageModel } from "./languageModel";
import type { CallModel, ModelCall, ModelCallError } from "./modelCall";
import { createBuildPrompt } from "./prompt/buildPrompt";
import { type Reader, readerOf } from "./prompt/reader";
import type { MediaFolder } from "./prompt/readMedia";
import { readAnswer } from "./readAnswer";
import { type Route, refusesRoute, routesTo } from "./route";

/** Calls models of every provider; never repeats a call that failed. */
export function createCallModel(mediaFolder: MediaFolder): CallModel {
  const buildPrompt = createBuildPrompt(mediaFolder);
  /** the way that worked, for presets that don't name it yet */
  const found = new Map<string, Route>();

  async function open(call: ModelCall, route: Route, reader: Reader): Promise<LanguageModelV3StreamResult> {
    const { preset, tools, signal } = call;
    const prompt = await buildPrompt(call.messages, reader);
    const model = await languageModel(route, preset);
    return model.doStream({
      prompt,
      ...callOptions(preset, route.protocol, prompt, call.maxOutputTokens),
      tools: tools.map(({ name, description, parameters }) => ({
        type: "function",
        name,
        description,
        inputSchema: parameters,
      })),
      abortSignal: signal,
    });
  }

  return async function* callModel(call) {
    const { preset, signal } = call;
    const place = `${preset.provider_id} ${preset.apiEndpoint} ${preset.model}`;
    const routes = routesTo(preset);
    const expected = routes[0].protocol;
    const known = found.get(place);
    if (known) routes.unshift(known);
    let firstFailure: ModelCallError | undefined;
    try {
      for (const route of routes) {
        const reader = readerOf(preset, route.protocol, call.tools.length > 0);
        const answer = await open(call, route, reader).catch((error: unknown) => {
          const failure = callFailure(error, preset.apiKey);
          firstFailure ??= failure;
          if (!refusesRoute(failure.details.status, failure.message)) throw failure;
        });
        if (!answer) continue;
        if (firstFailure) {
          found.set(place, route);
          if (route.protocol !== "google" && route.protocol !== expected)
            yield { type: "protocol-found", apiCompatibility: route.protocol };
        }
        yield* readAnswer(answer.stream, reader.stateOwner, preset.apiKey);
        return;
      }
      throw firstFailure;
    } catch (error) {
      if (!signal.aborted) throw callFailure(error, preset.apiKey);
    }
  };
}
