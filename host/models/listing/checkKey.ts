import { setTimeout as wait } from "node:timers/promises";
import { type KeyCheckResult, modelInfoUrlCandidates } from "../../../contract";
import type { ModelCallError } from "../modelCall";
import { anthropicHeaders } from "./anthropicHeaders";
import { askForJson } from "./askForJson";

interface Question {
  url: string;
  headers: Record<string, string>;
}

/** A question that only a working key gets answered. */
function question(provider: string, endpoint: string, apiKey: string): Question {
  const [first, plain = first] = modelInfoUrlCandidates(endpoint);
  const bearer = { authorization: `Bearer ${apiKey}` };
  switch (provider) {
    case "Anthropic":
      return { url: `${first}/models`, headers: anthropicHeaders(apiKey) };
    case "Google":
      return { url: `${plain}/models`, headers: { "x-goog-api-key": apiKey } };
    case "OpenRouter":
      // its list of models is public
      return { url: `${first}/key`, headers: bearer };
    default:
      return { url: `${first}/models`, headers: bearer };
  }
}

const ANSWER_MS = 10_000;
const PAUSES_MS = [0, 500, 1500];

/** An "invalid" is kept and never checked again by itself, so a mere outage gets more than one chance. */
export async function checkKey(provider: string, endpoint = "", apiKey = ""): Promise<KeyCheckResult> {
  if (!endpoint.trim()) return { ok: false, error: "This provider has no address yet." };
  const { url, headers } = question(provider, endpoint, apiKey);
  let failure: ModelCallError | undefined;
  for (const pause of PAUSES_MS) {
    await wait(pause);
    try {
      await askForJson({ url, headers, apiKey, signal: AbortSignal.timeout(ANSWER_MS) });
      return { ok: true };
    } catch (error) {
      failure = error as ModelCallError;
      const { status = 0 } = failure.details;
      if (status === 404 || status === 405) return { ok: false, unsupported: true, error: failure.message };
      if (status >= 400 && status < 500 && status !== 429) break;
    }
  }
  return { ok: false, error: failure?.message };
}
