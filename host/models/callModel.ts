/**
 * Sends a conversation to a model and returns the parts of its answer, in the same form for every provider.
 * - `route.ts` chooses the protocol and the address.
 * - `vendors.ts` holds what differs between vendors.
 * - `prompt/` puts the conversation in an order that every provider accepts.
 * - `streamAnswer.ts` sends the request and reads the response with the AI SDK, in a worker thread.
 */

import type { LanguageModelV3FunctionTool } from "@ai-sdk/provider";
import { PROTOCOL_REFUSED, TOOL_REFUSED } from "../../contract";
import { withTimeLimit } from "../async/linkedAbort";
import { answerFromThread } from "./answerFromThread";
import { callFailure } from "./callFailure";
import { callOptions } from "./callOptions";
import { acceptedLimit, type Extra, refusedExtra } from "./extras";
import type { Checked, LocalServers } from "./localServers";
import {
  type CallModel,
  type ModelCall,
  ModelCallError,
  type ModelMessage,
  type ModelPart,
  type ModelTool,
} from "./modelCall";
import { createBuildPrompt } from "./prompt/buildPrompt";
import { readerOf } from "./prompt/reader";
import type { MediaFolder } from "./prompt/readMedia";
import { wireToolName } from "./prompt/toolName";
import type { Protocol } from "./protocol";
import { type Route, refusesRoute, routesTo } from "./route";

/** Matches the errors with which local servers say that they can't handle the arguments of a tool. */
const ABOUT_TOOLS = /\bgrammar\b|schema conversion/i;
/** Tools that a server hasn't refused within this time count as accepted. */
const REFUSED_WITHIN_MS = 2000;
const HELLO: ModelMessage = { role: "user", content: "Hello" };

/** What earlier calls have found out about the server of a model. */
interface Learnt {
  /** the route that worked, if it wasn't the first one that was tried */
  route?: Route;
  /** the optional parts of a request that the server has refused; they are left out of later requests */
  refused: Set<Extra>;
}

/**
 * Creates the function that calls models of every provider. If a server refuses the form of a request, another protocol
 * or a simpler request is tried.
 */
export function createCallModel(
  localServers: Pick<LocalServers, "check" | "whyEnded">,
  mediaFolder: MediaFolder,
  storedKey: (providerId: string) => string | undefined,
): CallModel {
  const buildPrompt = createBuildPrompt(mediaFolder);
  const learnt = new Map<string, Learnt>();

  async function prepare(call: ModelCall, route: Route, refused: Set<Extra>) {
    const { preset, tools } = call;
    const { protocol } = route;
    const reader = readerOf(preset, protocol, tools.length > 0, refused);
    const prompt = await buildPrompt(
      call.messages,
      refused.has("thoughts") ? { ...reader, stateOwner: "" } : reader,
    );
    const options = callOptions({ preset, protocol, prompt, refused }, call.maxOutputTokens);
    const isChat = protocol === "openai-chat-completions";
    /**
     * Whether the request contains certain optional parts. All others are assumed to be in it. If the server
     * refuses the request, `refusedExtra` uses this to find out which part was the reason.
     */
    const held: Partial<Record<Extra, boolean>> = {
      reasoning: preset.supportsReasoningEffort === true,
      usage: isChat,
      "bare answers": reader.reasoning === "as it came",
      "returned reasoning": prompt.some(({ providerOptions }) => providerOptions?.openaiCompatible),
    };
    return {
      limit: options.maxOutputTokens ?? Number.POSITIVE_INFINITY,
      holds: (extra: Extra) => !refused.has(extra) && held[extra] !== false,
      send() {
        const request = {
          route,
          preset,
          includeUsage: !refused.has("usage"),
          options: {
            prompt,
            ...options,
            tools: tools.map((tool) => functionTool(tool, protocol)),
            includeRawChunks: isChat || protocol === "google",
          },
          stateOwner: reader.stateOwner,
          toolNames: new Map(tools.map(({ name }) => [wireToolName(name), name])),
        };
        return untilFirstPart(answerFromThread(request, call.signal));
      },
    };
  }

  /**
   * Call this if the server refuses every request because of one tool. The refusal doesn't name the tool. So this sends
   * small requests with half of the tools, then with a quarter, until one tool is left.
   */
  async function findRefusedTool(
    call: ModelCall,
    route: Route,
    refused: Set<Extra>,
  ): Promise<ModelTool | undefined> {
    async function isRefused(tools: ModelTool[]): Promise<boolean> {
      const signal = withTimeLimit(call.signal, REFUSED_WITHIN_MS);
      const probe = {
        ...call,
        messages: [HELLO],
        tools,
        maxOutputTokens: 1,
        signal,
      };
      return (await prepare(probe, route, refused)).send().then(
        async (parts) => {
          for await (const _ of parts);
          return false;
        },
        (error) => ABOUT_TOOLS.test(callFailure(error).message),
      );
    }
    let suspects = call.tools;
    while (suspects.length > 1) {
      const half = suspects.slice(0, Math.ceil(suspects.length / 2));
      suspects = (await isRefused(half)) ? half : suspects.slice(half.length);
    }
    return suspects.length && (await isRefused(suspects)) ? suspects[0] : undefined;
  }

  /**
   * Tries several forms of the request, until the server accepts one. `found` is the protocol that worked; it's
   * undefined if that is the expected one.
   */
  async function reach(
    call: Checked<ModelCall>,
  ): Promise<{ parts: AsyncIterable<ModelPart>; found?: Protocol }> {
    const { preset } = call;
    const place = `${preset.provider_id} ${preset.apiEndpoint} ${preset.model}`;
    const known = learnt.get(place);
    const routes = routesTo(preset);
    const expected = routes[0].protocol;
    // The route that worked last time comes first, unless the user has chosen another protocol since.
    if (known?.route && routes.some(({ protocol }) => protocol === known.route?.protocol))
      routes.unshift(known.route);
    let { maxOutputTokens } = call;
    const refused = new Set(known?.refused);
    let firstFailure: ModelCallError | undefined;
    for (let at = 0; at < routes.length; ) {
      const route = routes[at];
      const request = await prepare({ ...call, maxOutputTokens }, route, refused);
      try {
        const parts = await request.send();
        // "thoughts" stands for the encrypted reasoning in this conversation's earlier answers. So its refusal isn't
        // remembered for other conversations.
        refused.delete("thoughts");
        learnt.set(place, { route: at > 0 ? route : known?.route, refused });
        return { parts, found: route.protocol === expected ? undefined : route.protocol };
      } catch (error) {
        const failure = callFailure(error, preset.apiKey);
        const { status } = failure.details;
        const extra = refusedExtra(status, failure.message, request.holds);
        const accepted = acceptedLimit(status, failure.message);
        if (extra) refused.add(extra);
        else if (accepted && accepted < request.limit) maxOutputTokens = accepted;
        else if (refusesRoute(status, failure.message)) at++;
        else {
          const tool = ABOUT_TOOLS.test(failure.message) && (await findRefusedTool(call, route, refused));
          throw tool ? new ModelCallError(`${TOOL_REFUSED}${tool.name}`) : failure;
        }
        firstFailure ??= failure;
      }
    }
    if (preset.apiCompatibilitySource === "user" && firstFailure)
      throw new ModelCallError(`${PROTOCOL_REFUSED}${expected}`);
    throw firstFailure;
  }

  return async function* callModel({ preset, ...asked }) {
    const apiKey = preset.apiKey || storedKey(preset.provider_id);
    const call = { ...asked, preset: { ...preset, apiKey } };
    try {
      const { parts, found } = await reach(await localServers.check(call, preset.apiEndpoint));
      if (found && found !== "google") yield { type: "protocol-found", apiCompatibility: found };
      yield* parts;
    } catch (error) {
      if (!call.signal.aborted) throw callFailure(localServers.whyEnded(preset.apiEndpoint) ?? error, apiKey);
    }
  };
}

/**
 * Waits for the first part of the answer, and throws if the request was refused. Some gateways always respond with
 * status 200, so their refusals are only noticed here.
 */
async function untilFirstPart(parts: AsyncGenerator<ModelPart>): Promise<AsyncIterable<ModelPart>> {
  const first = await parts.next();
  return (async function* () {
    try {
      if (!first.done) yield first.value;
      yield* parts;
    } finally {
      await parts.return(undefined);
    }
  })();
}

const functionTool = (
  { name, description, parameters }: ModelTool,
  protocol: Protocol,
): LanguageModelV3FunctionTool => ({
  type: "function",
  name: wireToolName(name),
  description,
  inputSchema: parameters,
  // The Responses API is strict by default, which makes the model fill in every optional argument.
  ...(protocol === "openai-responses" && { strict: false }),
});
