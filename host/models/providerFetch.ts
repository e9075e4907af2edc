import { SERVER_MOVED } from "../../contract";
import { hostFetch } from "../network/hostFetch";
import { ModelCallError } from "./modelCall";
import { providerAddress } from "./providerAddress";

/** A `fetch` for model providers. It follows no redirects, since they would send a chat to other hosts. */
export async function providerFetch(address: string | URL, init: RequestInit = {}): Promise<Response> {
  const wanted = new URL(address);
  const headers = Object.fromEntries([...new Headers(init.headers)].filter(([, value]) => isFilled(value)));
  const response = await hostFetch(providerAddress(wanted.href), {
    ...init,
    body: withWholeLetters(init.body),
    headers: { ...headers, host: wanted.host },
    redirect: "manual",
  });
  const target = response.status >= 300 && response.status < 400 && response.headers.get("location");
  if (!target || !URL.canParse(target, wanted.href)) return response;
  await response.body?.cancel();
  const { origin, pathname } = new URL(target, wanted.href);
  throw new ModelCallError(SERVER_MOVED + origin + pathname);
}

/**
 * Replaces halves of emojis, which remain where a text was cut, since providers refuse them. `JSON.stringify` writes
 * only halves as `\ud…`.
 */
const withWholeLetters = (body: RequestInit["body"]): RequestInit["body"] =>
  typeof body === "string" && body.includes("\\ud")
    ? body.replace(/\\(?:\\|ud[89a-f][0-9a-f]{2})/g, (code) => (code === "\\\\" ? code : "\\ufffd"))
    : body;

/** Returns false for a key header without a key, so that it isn't sent. */
const isFilled = (value: string): boolean => !/^(Bearer)?\s*$/.test(value);
