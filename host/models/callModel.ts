import type { LanguageModelV3FunctionTool, LanguageModelV3StreamResult } from "@ai-sdk/provider";
import { callFailure } from "./callFailure";
import { callOptions } from "./callOptions";
import { type Extra, refusedExtra } from "./extras";
import { languageModel } from "./languageModel";
import type { CallModel, ModelCall, ModelCallError, ModelTool } from "./modelCall";
import { createBuildPrompt } from "./prompt/buildPrompt";
import { readerOf } from "./prompt/reader";
import type { MediaFolder } from "./prompt/readMedia";
import { wireToolName } from "./prompt/toolName";
import { readAnswer } from "./readAnswer";
import { type Route, refusesRoute, routesTo } from "./route";

/**
 * Calls models of every provider. What fails stays failed, with two exceptions that cost nothing: a server
 * that doesn't know the way it was asked is asked in another, and one that refuses an extra gets none.
 */
export function createCallModel(mediaFolder: MediaFolder): CallModel {
  const buildPrompt = createBuildPrompt(mediaFolder);
  const learnt = new Map<string, { route?: Route; refused: Set<Extra> }>();

  async function open(
    call: ModelCall,
    route: Route,
    refused: Set<Extra>,
  ): Promise<LanguageModelV3StreamResult> {
    const { preset, tools } = call;
    const reader = readerOf(preset, route.protocol, tools.length > 0);
    if (refused.has("thoughts")) reader.stateOwner = "";
    const prompt = await buildPrompt(call.messages, reader);
    const model = await languageModel(route, preset);
    return model.doStream({
      prompt,
      ...callOptions({ preset, protocol: route.protocol, prompt, refused }, call.maxOutputTokens),
      tools: tools.map(functionTool),
      abortSignal: call.signal,
    });
  }

  return async function* callModel(call) {
    const { preset, signal } = call;
    const place = `${preset.provider_id} ${preset.apiEndpoint} ${preset.model}`;
    const known = learnt.get(place) ?? { refused: new Set<Extra>() };
    learnt.set(place, known);
    const refused = new Set(known.refused);
    const routes = routesTo(preset);
    const expected = routes[0].protocol;
    if (known.route) routes.unshift(known.route);
    let firstFailure: ModelCallError | undefined;
    try {
      for (let at = 0; at < routes.length; ) {
        const route = routes[at];
        const answer = await open(call, route, refused).catch((error: unknown) => {
          const failure = callFailure(error, preset.apiKey ?? "");
          const { status } = failure.details;
          const extra = refusedExtra(status, failure.message);
          if (extra && !refused.has(extra)) refused.add(extra);
          else if (refusesRoute(status, failure.message)) at++;
          else throw failure;
          firstFailure ??= failure;
        });
        if (!answer) continue;
        // a later history may fit again
        refused.delete("thoughts");
        known.refused = refused;
        if (at > 0) {
          known.route = route;
          if (route.protocol !== "google" && route.protocol !== expected)
            yield { type: "protocol-found", apiCompatibility: route.protocol };
        }
        const { stateOwner } = readerOf(preset, route.protocol, true);
        const toolNames = new Map(call.tools.map(({ name }) => [wireToolName(name), name]));
        yield* readAnswer(answer.stream, { stateOwner, toolNames, apiKey: preset.apiKey });
        return;
      }
      throw firstFailure;
    } catch (error) {
      if (!signal.aborted) throw callFailure(error, preset.apiKey ?? "");
    }
  };
}

const functionTool = ({ name, description, parameters }: ModelTool): LanguageModelV3FunctionTool => ({
  type: "function",
  name: wireToolName(name),
  description,
  inputSchema: parameters,
});
