import { expect, it, onTestFinished } from "vitest";
import { startGuardedServer } from "../../../tests/support/mcp/guardedServer";
import { reachServer } from "./reachServer";

it("stays signed in when several projects and requests renew an expired access at once", async () => {
  const server = await startGuardedServer();
  onTestFinished(server.stop);
  const { url } = server;
  const issuer = url.replace("/mcp", "/login");
  const tokens = { access_token: "expired", refresh_token: "first renewal", token_type: "Bearer", issuer };
  let stored: Record<string, string> = {
    record: JSON.stringify({ url, port: 1, client: { client_id: "client", issuer }, tokens }),
  };
  const reach = async () => {
    const reached = await reachServer({
      config: { type: "http", url },
      cwd: "",
      vault: {
        read: async () => stored,
        write: async (record) => {
          stored = record;
        },
      },
      signal: new AbortController().signal,
      maySignIn: async () => false,
      onSigningIn: async () => {},
      roots: async () => [],
      onListChanged: () => {},
      onClosed: () => {},
    });
    if ("error" in reached) throw new Error(reached.error);
    onTestFinished(reached.close);
    return reached;
  };
  const [one, other] = await Promise.all([reach(), reach()]);
  server.expireTokens();
  const lists = await Promise.all([one.list(), one.list(), other.list()]);
  expect(lists.map(({ tools }) => tools[0].name)).toEqual(["whoami", "whoami", "whoami"]);
});
