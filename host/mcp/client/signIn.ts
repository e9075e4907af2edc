import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import type { OAuthClientProvider, OAuthDiscoveryState } from "@modelcontextprotocol/sdk/client/auth.js";
import type { OAuthClientInformationMixed, OAuthTokens } from "@modelcontextprotocol/sdk/shared/auth.js";
import { hostText } from "../../../contract";

const GIVE_UP_MS = 5 * 60_000;

/** Reads and writes what Vantre has stored for one server in the vault, the encrypted file with the user's secrets. */
export interface SignInVault {
  read(): Promise<Record<string, string>>;
  write(record: Record<string, string>): Promise<void>;
}

interface Kept {
  /** the server's address; its tokens are sent nowhere else */
  url: string;
  /** the port to which the browser returns after the sign-in; Vantre is registered with it at the server */
  port?: number;
  client?: OAuthClientInformationMixed;
  tokens?: OAuthTokens;
}

/** Opens a local server. The browser calls it with a code once the user has signed in. */
async function listenForCode(port: number, state: string, signal: AbortSignal) {
  const server = createServer();
  const listen = (on: number) => once(server.listen(on, "127.0.0.1"), "listening");
  await listen(port).catch(() => listen(0));
  let timer: NodeJS.Timeout;
  const code = new Promise<string>((resolve, reject) => {
    timer = setTimeout(() => reject(new Error(hostText("mcpSignInTooLate"))), GIVE_UP_MS);
    signal.addEventListener("abort", () => reject(signal.reason), { once: true });
    server.on("request", (request, response) => {
      const query = new URLSearchParams(request.url?.split("?")[1]);
      const say = (status: number, words: string) =>
        response
          .writeHead(status, { "content-type": "text/plain; charset=utf-8", connection: "close" })
          .end(words);
      if (query.get("state") !== state) return say(400, "This isn't the sign-in that Vantre waits for.");
      const code = query.get("code");
      say(200, code ? "You can close this page and go back to Vantre." : "The sign-in was refused.");
      if (code) resolve(code);
      else
        reject(
          new Error(
            hostText("mcpSignInRefused", {
              reason: query.get("error_description") ?? query.get("error") ?? "",
            }),
          ),
        );
    });
  });
  code.catch(() => {});
  const close = () => {
    clearTimeout(timer);
    server.close();
  };
  return { port: (server.address() as AddressInfo).port, code, close };
}

/** The OAuth client for one server. Instead of opening a browser, it notes the address to open. */
export function createSignIn(url: string, vault: SignInVault) {
  const state = randomUUID();
  let verifier = "";
  let address: URL | undefined;
  let discovered: OAuthDiscoveryState | undefined;
  /** a copy of the stored port, since `redirectUrl` can't wait for the vault */
  let port: number | undefined;

  const kept = async (): Promise<Kept> => {
    const stored: Kept | undefined = JSON.parse((await vault.read()).record ?? "null");
    const known = stored?.url === url ? stored : { url };
    port = known.port;
    return known;
  };
  const keep = async (change: Partial<Kept>) => {
    const all = { ...(await kept()), ...change };
    port = all.port;
    // The log hides the vault's values, but not parts of them. So each secret is also stored as a value of its own.
    const { access_token: access = "", refresh_token: refresh = "" } = all.tokens ?? {};
    return vault.write({
      record: JSON.stringify(all),
      access,
      refresh,
      client: all.client?.client_secret ?? "",
    });
  };
  const redirectUrl = () => `http://127.0.0.1:${port}/callback`;

  const provider: OAuthClientProvider = {
    get redirectUrl() {
      return redirectUrl();
    },
    get clientMetadata() {
      return {
        client_name: "Vantre",
        redirect_uris: [redirectUrl()],
        grant_types: ["authorization_code", "refresh_token"],
        response_types: ["code"],
        token_endpoint_auth_method: "none",
      };
    },
    state: () => state,
    clientInformation: async () => (await kept()).client,
    saveClientInformation: (client) => keep({ client }),
    tokens: async () => (await kept()).tokens,
    saveTokens: (tokens) => keep({ tokens }),
    redirectToAuthorization: (to) => {
      address = to;
    },
    saveCodeVerifier: (made) => {
      verifier = made;
    },
    codeVerifier: () => verifier,
    saveDiscoveryState: (found) => {
      discovered = found;
    },
    discoveryState: () => discovered,
    invalidateCredentials: (what) =>
      keep({
        ...((what === "all" || what === "tokens") && { tokens: undefined }),
        ...((what === "all" || what === "client") && { client: undefined }),
      }),
  };

  return {
    provider,
    hasTokens: async () => (await kept()).tokens !== undefined,
    /** the page where the user signs in; known once the server has refused a connection */
    address(): string {
      if (!address || !/^https?:$/.test(address.protocol)) throw new Error(hostText("mcpSignInNowhere"));
      return address.href;
    },
    async listen(signal: AbortSignal) {
      const listener = await listenForCode((await kept()).port ?? 0, state, signal);
      if (listener.port !== port)
        await keep({ port: listener.port, client: undefined, tokens: undefined }).catch((error) => {
          listener.close();
          throw error;
        });
      return listener;
    },
  };
}
