import { ANSWER_IS_PAGE, hostText, parseJson } from "../../../contract";
import { callFailure } from "../callFailure";
import { ModelCallError } from "../modelCall";
import { providerFetch } from "../providerFetch";

interface Question {
  url: string;
  headers?: Record<string, string>;
  /** kept out of error texts */
  apiKey?: string;
  signal: AbortSignal;
}

/** Ten times the size of a list of ten thousand models. */
const LONGEST_ANSWER_BYTES = 50_000_000;

/** Requests JSON from a provider's server, such as its list of models. Throws a ModelCallError. */
export async function askForJson({ url, headers, apiKey = "", signal }: Question): Promise<unknown> {
  // A text with characters that no header can hold isn't a key. Blanks around a key do no harm.
  const [stranger] = /[^\x20-\xff]/u.exec(apiKey.trim()) ?? [];
  if (stranger) throw new ModelCallError(hostText("keyCharacter", { character: stranger }), { status: 401 });
  try {
    const response = await providerFetch(url, {
      headers: { accept: "application/json", ...headers },
      signal,
    });
    const responseBody = await readText(response);
    if (response.ok && /^\s*</.test(responseBody)) throw new ModelCallError(ANSWER_IS_PAGE);
    if (response.ok) return parseJson(responseBody);
    throw callFailure({ statusCode: response.status, message: response.statusText, responseBody }, apiKey);
  } catch (error) {
    throw callFailure(signal.aborted ? new Error(`${new URL(url).host} timed out`) : error, apiKey);
  }
}

async function readText({ body }: Response): Promise<string> {
  const decoder = new TextDecoder();
  let text = "";
  let bytes = 0;
  for await (const chunk of (body ?? []) as AsyncIterable<Uint8Array>) {
    bytes += chunk.length;
    if (bytes > LONGEST_ANSWER_BYTES) throw new Error("The server's answer has no end.");
    text += decoder.decode(chunk, { stream: true });
  }
  return text + decoder.decode();
}
