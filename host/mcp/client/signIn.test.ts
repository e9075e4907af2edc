/*
 * Runs `reachServer` against local HTTP servers with a vault held in memory, so that no browser or
 * stored secret is needed. One test follows a refused connection to its error message, the other
 * lets several sessions share one stored sign-in.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { expect, it, onTestFinished } from "vitest";
import { startGuardedServer } from "../../../tests/support/mcp/guardedServer";
import { type Reach, reachServer } from "./reachServer";

const reachAt = (url: string, vault: Reach["vault"], maySignIn: boolean) =>
  reachServer({
    config: { type: "http", url },
    cwd: "",
    vault,
    signal: new AbortController().signal,
    maySignIn: async () => maySignIn,
    onSigningIn: async () => {},
    roots: async () => [],
    onListChanged: () => {},
    onClosed: () => {},
  });

it("says that a server without a sign-in may want a key", async () => {
  const server = createServer((_request, response) => response.writeHead(401).end('{"error":"No token"}'));
  await once(server.listen(0, "127.0.0.1"), "listening");
  onTestFinished(() => void server.close());
  const { port } = server.address() as AddressInfo;
  // An empty record means no tokens, so the first attempt goes out without a sign-in and its 401
  // is kept as the refusal to report.
  const vault = { read: async () => ({}), write: async () => {} };
  expect(await reachAt(`http://127.0.0.1:${port}/mcp`, vault, true)).toMatchObject({
    error: expect.stringMatching(/401 Unauthorized.*key/),
  });
});

it("stays signed in when several projects and requests renew an expired access at once", async () => {
  const server = await startGuardedServer();
  onTestFinished(server.stop);
  const { url } = server;
  const issuer = url.replace("/mcp", "/login");
  const tokens = { access_token: "expired", refresh_token: "first renewal", token_type: "Bearer", issuer };
  // `url` has to equal the address that is reached, or `createSignIn` ignores the whole record,
  // tokens included.
  let stored: Record<string, string> = {
    record: JSON.stringify({ url, port: 1, client: { client_id: "client", issuer }, tokens }),
  };
  // Each call gets its own sign-in state, as separate projects would. Only `stored` is shared, so
  // tokens renewed by one are visible to the other at its next read.
  const reach = async () => {
    const vault = {
      read: async () => stored,
      write: async (record: Record<string, string>) => {
        stored = record;
      },
    };
    // With no browser allowed, a renewal that fails can't turn into a new sign-in and shows up as
    // an error.
    const reached = await reachAt(url, vault, false);
    if ("error" in reached) throw new Error(reached.error);
    onTestFinished(reached.close);
    return reached;
  };
  const [one, other] = await Promise.all([reach(), reach()]);
  server.expireTokens();
  // Two lists share one session and the third has its own, which covers renewals at once both
  // within a provider and between two.
  const lists = await Promise.all([one.list(), one.list(), other.list()]);
  expect(lists.map(({ tools }) => tools[0].name)).toEqual(["whoami", "whoami", "whoami"]);
});
