import { SERVER_MOVED } from "../../contract";
import { hostFetch } from "../network/hostFetch";
import { ModelCallError } from "./modelCall";
import { providerAddress } from "./providerAddress";

/**
 * Sends a request to a model provider. Redirects aren't followed, since they could send the user's chat to another
 * server.
 */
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
 * If a text was cut in the middle of an emoji, half of the emoji's code remains. Providers refuse such a text, so the
 * half is replaced by "�". `JSON.stringify` writes such a half as `\ud…`. If the user wrote `\ud` themselves, it stands
 * there as `\\ud` and isn't changed.
 */
const withWholeLetters = (body: RequestInit["body"]): RequestInit["body"] =>
  typeof body === "string" && body.includes("\\ud")
    ? body.replace(/\\(?:\\|ud[89a-f][0-9a-f]{2})/g, (code) => (code === "\\\\" ? code : "\\ufffd"))
    : body;

/** Returns false if a header should contain an API key but doesn't. Such a header isn't sent. */
const isFilled = (value: string): boolean => !/^(Bearer)?\s*$/.test(value);
