import { ANSWER_IS_PAGE, ANSWER_UNREADABLE } from "../../contract";
import { ModelCallError } from "./modelCall";
import { refusalStatus } from "./refusalStatus";

/**
 * Some servers refuse a request with status 200 and a JSON text that contains the error. This function replaces the
 * status by one that fits the error. The program always asks for a stream, so a web page, or JSON without an error,
 * can't be the model's answer. The function then throws.
 */
export async function asRefusalIfPlainError(response: Response): Promise<Response> {
  if (response.ok && response.headers.get("content-type")?.includes("text/html"))
    throw new ModelCallError(ANSWER_IS_PAGE);
  if (!response.ok || !response.headers.get("content-type")?.includes("json")) return response;
  if (!(await beginsAsJson(response.clone()))) return response;
  const body = await response.text();
  const status = statusOfError(body);
  if (!status) throw new ModelCallError(ANSWER_UNREADABLE);
  return new Response(body, { status, headers: response.headers });
}

/** Whether a response really is JSON. Some servers label a stream as JSON too. */
async function beginsAsJson({ body }: Response): Promise<boolean> {
  const reader = body?.getReader();
  const first = await reader?.read();
  reader?.cancel().catch(() => {});
  return /^\s*\{/.test(new TextDecoder().decode(first?.value));
}

function statusOfError(body: string): number | undefined {
  try {
    const { error } = JSON.parse(body);
    if (!error) return undefined;
    return refusalStatus(error) ?? 400;
  } catch {
    return undefined;
  }
}
