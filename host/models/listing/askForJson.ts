import { parseJson } from "../../../contract";
import { callFailure } from "../callFailure";
import { providerFetch } from "../providerFetch";

interface Question {
  url: string;
  headers?: Record<string, string>;
  /** kept out of error texts */
  apiKey?: string;
  signal: AbortSignal;
}

/** GETs what a provider tells without a model. Throws a ModelCallError in the provider's words. */
export async function askForJson({ url, headers, apiKey = "", signal }: Question): Promise<unknown> {
  try {
    const response = await providerFetch(url, {
      headers: { accept: "application/json", ...headers },
      signal,
    });
    const responseBody = await response.text();
    if (response.ok) return parseJson(responseBody);
    throw callFailure({ statusCode: response.status, message: response.statusText, responseBody }, apiKey);
  } catch (error) {
    throw callFailure(signal.aborted ? new Error(`${new URL(url).host} timed out`) : error, apiKey);
  }
}
