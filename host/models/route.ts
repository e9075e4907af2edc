import { type ModelPreset, modelInfoUrlCandidates } from "../../contract";
import type { Protocol } from "./protocol";
import { habitsOf } from "./vendors";

/** A way to reach a model: the protocol to speak, and the beginning of the server's address. */
export interface Route {
  protocol: Protocol;
  base: string;
}

const PROTOCOLS: Protocol[] = ["openai-chat-completions", "openai-responses", "anthropic-messages"];

/**
 * Returns the routes to try, in this order. A known vendor has only one. For other servers, the first route that works
 * must be found.
 */
export function routesTo(preset: ModelPreset): Route[] {
  const vendor = habitsOf(preset).protocol;
  const bases = modelInfoUrlCandidates(preset.apiEndpoint);
  if (vendor === "google") return [{ protocol: vendor, base: bases.length > 1 ? bases[1] : bases[0] }];
  if (vendor) return [{ protocol: vendor, base: bases[0] }];
  const first = preset.apiCompatibility ?? (preset.useResponsesAPI ? "openai-responses" : PROTOCOLS[0]);
  const protocols =
    preset.apiCompatibilitySource === "user"
      ? [first]
      : [first, ...PROTOCOLS.filter((protocol) => protocol !== first)];
  return bases.flatMap((base) => protocols.map((protocol) => ({ protocol, base })));
}

/** Whether a refused request should be sent again on the next route. */
export function refusesRoute(status: number | undefined, text: string): boolean {
  if (status === 405) return true;
  if (status !== 404 && status !== 400) return false;
  if (
    /\b(chat\/completions|v1\/(responses|messages|completions)|(responses|messages) (api|endpoint))\b|not a chat model|unexpected endpoint/i.test(
      text,
    )
  )
    return true;
  // A 404 that speaks of a model means that the model is unknown. No other route helps then.
  return status === 404 && !/\bmodel\b/i.test(text);
}
