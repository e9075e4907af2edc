import {
  type DiscoveredModel,
  hostText,
  isRecord,
  type KeyCheckResult,
  modelInfoUrlCandidates,
} from "../../../contract";
import type { Checked } from "../localServers";
import type { ModelCallError } from "../modelCall";
import { anthropicHeaders } from "./anthropicHeaders";
import { askForJson } from "./askForJson";
import { readModelList } from "./readModelList";
import { refusesKey } from "./refusesKey";

interface Question {
  url: string;
  headers: Record<string, string>;
  /** the address of the list of models, if `url` returns something else */
  listUrl?: string;
}

/** Returns a request that the provider answers only if the key is valid. */
function question(provider: string, endpoint: string, apiKey: string): Question {
  const [first, plain = first] = modelInfoUrlCandidates(endpoint);
  const bearer = { authorization: `Bearer ${apiKey}` };
  switch (provider) {
    case "Anthropic":
      return { url: `${first}/models?limit=1000`, headers: anthropicHeaders(apiKey) };
    case "Google":
      return { url: `${plain}/models?pageSize=1000`, headers: { "x-goog-api-key": apiKey } };
    case "OpenRouter":
      // OpenRouter's list of models is public, so it can't show whether the key is valid.
      return { url: `${first}/key`, headers: bearer, listUrl: `${first}/models` };
    default:
      return { url: `${first}/models`, headers: bearer };
  }
}

const ANSWER_MS = 10_000;

export async function checkKey(
  provider: string,
  endpoint: Checked<string>,
  apiKey = "",
): Promise<KeyCheckResult> {
  if (!endpoint.trim()) return { ok: false, error: hostText("noAddress") };
  const { url, headers, listUrl } = question(provider, endpoint, apiKey);
  const ask = (url: string) => askForJson({ url, headers, apiKey, signal: AbortSignal.timeout(ANSWER_MS) });
  try {
    const answer = await ask(url);
    if (!isRecord(answer)) return { ok: false, error: hostText("noModelList") };
    return { ok: true, models: completeList(listUrl ? await ask(listUrl).catch(() => undefined) : answer) };
  } catch (thrown) {
    const failure = thrown as ModelCallError;
    const { status } = failure.details;
    return {
      ok: false,
      isRefused: refusesKey(failure),
      unsupported: status === 404 || status === 405,
      error: failure.message,
    };
  }
}

/**
 * Returns the models in the provider's answer. Returns undefined if the answer is only the first part of a longer list.
 * Vantre's windows take a list as complete, so they would think that the other models no longer exist.
 */
function completeList(listing: unknown): DiscoveredModel[] | undefined {
  if (isRecord(listing) && (listing.has_more || listing.nextPageToken)) return undefined;
  return readModelList(listing)?.map((model) => ({ ...model, id: model.id.replace(/^models\//, "") }));
}
