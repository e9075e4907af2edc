import { callWithObject, thrownText } from "./callInPage";
import type { WebPage } from "./webPage";

const LOOP_LIMIT_MS = 5000;

/**
 * Runs a script in a web page. Returns the value of its last expression, or the value that it gives to `return`. The
 * value travels as JSON, so anything that JSON can't hold is lost or becomes text.
 */
export async function runScript({ session }: WebPage, script: string): Promise<unknown> {
  const evaluate = (expression: string) =>
    session
      .send("Runtime.evaluate", { expression, replMode: true, timeout: LOOP_LIMIT_MS })
      .catch((error) => {
        if (!/terminated|Internal error/.test(error.message)) throw error;
        throw new Error(`The script was ended after running for ${LOOP_LIMIT_MS / 1000} s without a pause.`);
      });
  let { result, exceptionDetails } = await evaluate(script);
  if (exceptionDetails && thrownText(exceptionDetails).startsWith("SyntaxError: Illegal return"))
    ({ result, exceptionDetails } = await evaluate(`(async () => {${script}\n})()`));
  if (exceptionDetails) throw new Error(thrownText(exceptionDetails));
  if (!result.objectId) return result.unserializableValue ?? result.value;
  const json = await callWithObject(session, result.objectId, toJson);
  return json === undefined ? undefined : JSON.parse(json);
}

async function toJson(value: unknown): Promise<string | undefined> {
  return JSON.stringify(await value, (_key, part) => {
    if (part instanceof Element) return part.outerHTML.slice(0, 500);
    if ([NodeList, HTMLCollection, Set, Map].some((kind) => part instanceof kind)) return [...part];
    return part instanceof Error || typeof part === "bigint" ? String(part) : part;
  });
}
