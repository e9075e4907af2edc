/*
 * One HTTP server on a free local port plays both the guarded resource and the authority that
 * signs clients in. A client without a token is refused at `/mcp` and pointed to `/about`, and
 * from there to the metadata under `/.well-known`. It then registers, gets a code at
 * `/login/agree` and changes it for tokens at `/login/token`. The tokens, the renewals and the
 * last challenge live as long as the server does.
 */
import { createHash, randomUUID } from "node:crypto";
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";

/** An MCP server that wants a sign-in, with its own authorisation server. A user agrees to whatever is asked. */
export async function startGuardedServer() {
  const tokens = new Set<string>();
  /** Each of these can be used once to get a new token. */
  const renewals = new Set(["first renewal"]);
  // Holds the challenge of the latest sign-in only, so a second one that starts in between makes
  // the first one's proof fail.
  let challenge = "";
  const server = createServer(async (request, response) => {
    const { pathname, searchParams: query } = new URL(request.url ?? "", origin);
    const body = await text(request);
    const json = (value: unknown, status = 200) =>
      response.writeHead(status, { "content-type": "application/json" }).end(JSON.stringify(value));
    // Not at the usual place: the client has to follow the refusal's hint.
    if (pathname === "/about")
      return json({ resource: `${origin}/mcp`, authorization_servers: [`${origin}/login`] });
    if (pathname === "/.well-known/oauth-authorization-server/login")
      return json({
        issuer: `${origin}/login`,
        authorization_endpoint: `${origin}/login/agree`,
        token_endpoint: `${origin}/login/token`,
        registration_endpoint: `${origin}/login/register`,
        response_types_supported: ["code"],
        code_challenge_methods_supported: ["S256"],
      });
    if (pathname === "/login/register") return json({ ...JSON.parse(body), client_id: "client" }, 201);
    if (pathname === "/login/agree") {
      challenge = query.get("code_challenge") ?? "";
      return response
        .writeHead(302, { location: `${query.get("redirect_uri")}?code=granted&state=${query.get("state")}` })
        .end();
    }
    if (pathname === "/login/token") {
      const form = new URLSearchParams(body);
      const proof = createHash("sha256")
        .update(form.get("code_verifier") ?? "")
        .digest("base64url");
      // `delete` tells whether the renewal was known and uses it up in the same step. Otherwise
      // the code counts only with a verifier whose SHA-256 is the challenge seen at
      // `/login/agree`. Before any sign-in the challenge is empty, which no hash equals.
      const isRight =
        renewals.delete(form.get("refresh_token") ?? "") ||
        (form.get("code") === "granted" && proof === challenge);
      if (!isRight) return json({ error: "invalid_grant" }, 400);
      const token = randomUUID();
      // Kept with its prefix, because the whole authorization header is looked up.
      tokens.add(`Bearer ${token}`);
      renewals.add(`after ${token}`);
      return json({ access_token: token, refresh_token: `after ${token}`, token_type: "Bearer" });
    }
    if (pathname !== "/mcp" || request.method !== "POST")
      return response.writeHead(pathname === "/mcp" ? 405 : 404).end();
    if (!tokens.has(request.headers.authorization ?? ""))
      return response
        .writeHead(401, { "www-authenticate": `Bearer resource_metadata="${origin}/about"` })
        .end();
    const { id, method, params } = JSON.parse(body);
    // A JSON-RPC message without an id is a notification, which gets no result.
    if (id === undefined) return response.writeHead(202).end();
    // The client's own parameters go back to it, so it finds the protocol version that it asked
    // for. Any method but `initialize` gets the list of tools.
    const result =
      method === "initialize"
        ? { ...params, capabilities: { tools: {} }, serverInfo: { name: "guarded", version: "1" } }
        : { tools: [{ name: "whoami", inputSchema: { type: "object" } }] };
    json({ jsonrpc: "2.0", id, result });
  });
  await once(server.listen(0, "127.0.0.1"), "listening");
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  return {
    url: `${origin}/mcp`,
    // The renewals stay, so a client can get a new token without asking the user again.
    expireTokens: () => tokens.clear(),
    stop() {
      server.close();
      server.closeAllConnections();
    },
  };
}
