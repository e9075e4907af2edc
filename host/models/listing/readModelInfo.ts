import { modelInfoUrlCandidates } from "../../../contract";
import type { Checked } from "../localServers";
import type { ModelCallError } from "../modelCall";
import { askForJson } from "./askForJson";

const ANSWER_MS = 10_000;

/**
 * A gateway is a server that passes requests on to the models of several providers. Returns what it tells about its
 * models' prices and context windows, or null if it tells nothing.
 */
export async function readModelInfo(endpoint: Checked<string>, apiKey?: string): Promise<unknown> {
  const headers = apiKey ? { authorization: `Bearer ${apiKey}` } : undefined;
  for (const base of modelInfoUrlCandidates(endpoint)) {
    try {
      const signal = AbortSignal.timeout(ANSWER_MS);
      return (await askForJson({ url: `${base}/model/info`, headers, apiKey, signal })) ?? null;
    } catch (error) {
      const { status } = (error as ModelCallError).details;
      if (status !== 404 && status !== 405) return null;
    }
  }
  return null;
}
