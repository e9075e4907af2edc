import { leadsToThisMachine } from "./leadsToThisMachine";
import { type Outgoing, sendRequest } from "./sendRequest";

const MOST_REDIRECTS = 20;
const REDIRECTS = new Set([301, 302, 303, 307, 308]);
/**
 * If a redirect leads to another server, only these headers are sent there. Any other header may contain an API key.
 */
const HARMLESS = /^(accept(-.+)?|content-type|range|if-range|user-agent)$/;

type HostRequestInit = RequestInit & Pick<Outgoing, "staysElsewhere">;

/**
 * The `fetch` for everything that the host gets from the network. It differs from Node's:
 *
 * - It uses the proxy that HTTPS_PROXY, HTTP_PROXY or ALL_PROXY names, but never for this machine or hosts in NO_PROXY.
 * - It waits for an answer as long as that takes. Node's `fetch` gives up after five minutes.
 * - It refuses a redirect that leads from another machine to this one, or from this one to another.
 * - If the connection fails, it throws the system's own error, which has a `code`.
 */
export async function hostFetch(address: string | URL, init: HostRequestInit = {}): Promise<Response> {
  let url = new URL(address);
  let outgoing = await readInit(init);
  for (let redirects = 0; redirects <= MOST_REDIRECTS; redirects++) {
    const response = await sendRequest(url, outgoing);
    const location = response.headers.get("location");
    if (!REDIRECTS.has(response.status) || !location || init.redirect === "manual") return response;
    await response.body?.cancel();
    if (init.redirect === "error") throw new TypeError(`${url.host} answered with a redirect.`);
    const next = new URL(location, url);
    const isLocal = next.host !== url.host && (await leadsToThisMachine(next));
    if (next.host !== url.host && isLocal !== (await leadsToThisMachine(url)))
      throw new TypeError(
        `${url.host} redirects to a server ${isLocal ? "of this machine" : "elsewhere"}: ${next.href}`,
      );
    outgoing = redirected(outgoing, response.status, next.origin === url.origin);
    url = next;
  }
  throw new TypeError(`${url.host} redirects too often.`);
}

async function readInit(init: HostRequestInit): Promise<Outgoing> {
  const { method = "GET", headers: given, body, signal, staysElsewhere } = init;
  const headers = { accept: "*/*", "user-agent": "Vantre", ...Object.fromEntries(new Headers(given)) };
  const head = { method: method.toUpperCase(), headers, signal: signal ?? undefined, staysElsewhere };
  if (body == null || typeof body === "string") return { ...head, body: body ?? undefined };
  // `Response` turns forms and other bodies into bytes, and knows their content type.
  const written = new Response(body);
  return {
    ...head,
    headers: { ...Object.fromEntries(written.headers), ...headers },
    body: new Uint8Array(await written.arrayBuffer()),
  };
}

function redirected(outgoing: Outgoing, status: number, isSameOrigin: boolean): Outgoing {
  const becomesGet = status === 303 ? outgoing.method !== "HEAD" : status < 303 && outgoing.method === "POST";
  const headers = Object.entries(outgoing.headers).filter(
    ([name]) => (isSameOrigin || HARMLESS.test(name)) && !(becomesGet && name.startsWith("content-")),
  );
  return {
    ...outgoing,
    ...(becomesGet && { method: "GET", body: undefined }),
    headers: Object.fromEntries(headers),
  };
}
