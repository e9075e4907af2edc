import { ANSWER_IS_PAGE, type DiscoveryResult, hostText, modelInfoUrlCandidates } from "../../../contract";
import type { Checked } from "../localServers";
import { ModelCallError } from "../modelCall";
import { anthropicHeaders } from "./anthropicHeaders";
import { askForJson } from "./askForJson";
import { readModelList } from "./readModelList";
import { refusesKey } from "./refusesKey";

const WHOLE_SEARCH_MS = 10_000;

/**
 * Finds the models that a provider offers. The user may have typed the provider's address with or without "/v1", so
 * both forms are tried. The result's `endpoint` is the form that worked.
 */
export async function discoverModels(endpoint: Checked<string>, apiKey = ""): Promise<DiscoveryResult> {
  if (!endpoint.trim()) return { ok: false, models: [], endpoint, error: hostText("noAddress") };
  const signal = AbortSignal.timeout(WHOLE_SEARCH_MS);
  let failure: Pick<DiscoveryResult, "error" | "status" | "url"> = {};
  for (const base of modelInfoUrlCandidates(endpoint)) {
    const url = `${base}/models`;
    try {
      const models = readModelList(await askWithKey(url, apiKey, signal));
      if (models) return { ok: true, models, endpoint: base };
      failure = { error: hostText("noModelList"), url };
    } catch (error) {
      const { message, details } = error as ModelCallError;
      failure = { error: message, status: details.status, url };
      // If the server just doesn't know this path, the next path is tried.
      if (details.status !== 404 && details.status !== 405 && message !== ANSWER_IS_PAGE)
        return {
          ok: false,
          models: [],
          endpoint,
          isRefused: refusesKey(error as ModelCallError),
          ...failure,
        };
    }
  }
  return { ok: false, models: [], endpoint, unsupported: failure.error !== ANSWER_IS_PAGE, ...failure };
}

async function askWithKey(url: string, apiKey: string, signal: AbortSignal): Promise<unknown> {
  try {
    return await askForJson({ url, headers: { authorization: `Bearer ${apiKey}` }, apiKey, signal });
  } catch (error) {
    const isRefused = error instanceof ModelCallError && error.details.status === 401;
    if (!isRefused || !apiKey) throw error;
    return askForJson({ url, headers: anthropicHeaders(apiKey), apiKey, signal });
  }
}
