import { ANSWER_IS_PAGE, hostText, parseJson } from "../../../contract";
import { callFailure } from "../callFailure";
import { ModelCallError } from "../modelCall";
import { providerFetch } from "../providerFetch";

interface Question {
  url: string;
  headers?: Record<string, string>;
  /** This text is removed from error messages. */
  apiKey?: string;
  signal: AbortSignal;
}

/** Requests JSON from a provider's server, such as the list of its models. Throws a ModelCallError if this fails. */
export async function askForJson({ url, headers, apiKey = "", signal }: Question): Promise<unknown> {
  // The key is sent in an HTTP header, which can't hold every character.
  const [stranger] = /[^\x20-\xff]/u.exec(apiKey.trim()) ?? [];
  if (stranger) throw new ModelCallError(hostText("keyCharacter", { character: stranger }), { status: 401 });
  try {
    const response = await providerFetch(url, {
      headers: { accept: "application/json", ...headers },
      signal,
    });
    const responseBody = await response.text();
    if (response.ok && /^\s*</.test(responseBody)) throw new ModelCallError(ANSWER_IS_PAGE);
    if (response.ok) return parseJson(responseBody);
    throw callFailure({ statusCode: response.status, message: response.statusText, responseBody }, apiKey);
  } catch (error) {
    throw callFailure(signal.aborted ? new Error(`${new URL(url).host} timed out`) : error, apiKey);
  }
}
