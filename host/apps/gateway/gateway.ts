/*
 * Answers the requests that reach an app's own address. The host and origin of a request select
 * the app, the app's manifest gives the headers that limit its pages, and then the first branch
 * that fits sends the answer. The order of these branches matters: pictures come before the check
 * for disabled apps, and Vantre's own paths come before the app's server or files. WebSocket
 * upgrades use the same lookup, but only apps with a server of their own accept them.
 */
import { realpath } from "node:fs/promises";
import type { IncomingMessage, ServerResponse } from "node:http";
import { join } from "node:path";
import { unescape as decodePath } from "node:querystring";
import type { Duplex } from "node:stream";
import { APP_PING_PATH } from "../../../contract";
import { contentType } from "../../disk/contentType";
import { isInside } from "../../disk/followLinks";
import { isFolder } from "../../disk/readFile";
import { sendFile } from "../../server/sendFile";
import type { AppApi } from "../appApi";
import type { App, AppStore } from "../appStore";
import type { AppServers } from "../server/appServers";
import { framePage } from "./framePage";
import { passRequest, passUpgrade } from "./passOn";
import { PING_PAGE } from "./pingPage";

export interface GatewayNeeds {
  /**
   * The port at which Vantre's window is served too. It is part of each app's address. If it changed, the apps would
   * lose what they have stored in the browser.
   */
  port: number;
  store: AppStore;
  servers: AppServers;
  api: AppApi;
}

const PICTURES = "/.vantre/pictures/";
const API = "/.vantre/api/";
/**
 * Compared with the length of the decoded text, so a message may have up to 65,536 UTF-16 units.
 */
const MAX_MESSAGE_BYTES = 64 * 1024;

/**
 * Serves each app at its own address, `http://<label>.localhost:<port>/`. So the browser treats every app as
 * a separate site, and an app can neither read Vantre's window nor make it hang.
 */
export function createGateway({ port, store, servers, api }: GatewayNeeds) {
  // The label makes the origin, not the app's id. When a different app takes over an id, the
  // installer gives it a new label, so it can't read what the earlier app stored in the browser.
  const originOf = ({ state }: App) => `http://${state.label}.localhost:${port}`;

  function findApp({ headers }: IncomingMessage): App | undefined {
    const app = store.all().find((one) => originOf(one) === `http://${headers.host}`);
    // The app's pages send no referrer, so the browser gives their forms the origin "null".
    const isOwnForm = headers.origin === "null" && headers["sec-fetch-site"] === "same-origin";
    // A request without an origin passes, and so does one from the app's own pages. Any other
    // origin gives `undefined`, as if there were no app, so one app's page can't call another
    // app's address.
    return app && (isOwnForm || [undefined, originOf(app)].includes(headers.origin)) ? app : undefined;
  }

  function policyOf({ manifest: { serve, detail } }: App): Record<string, string> {
    const hosts = detail.networkDomains.map((domain) => `http://${domain}:*`);
    const common = { "referrer-policy": "no-referrer", "x-dns-prefetch-control": "off" };
    const framedBy = `frame-ancestors 'self' http://127.0.0.1:${port}`;
    if (serve.mode === "url") {
      const frames = ["frame-src", new URL(serve.url).origin, ...hosts].join(" ");
      // The page served here is only Vantre's frame around the URL, so it may use inline styles
      // and load frames, and nothing else.
      return { ...common, "content-security-policy": `default-src 'unsafe-inline'; ${frames}; ${framedBy}` };
    }
    const sources = [
      "default-src 'self' 'unsafe-inline' 'unsafe-eval' data: blob:",
      ...hosts,
      ...hosts.map((host) => host.replace("http", "ws")),
    ];
    const places = ["response-origin", ...detail.networkDomains.map((domain) => `"*://${domain}:*/*"`)];
    return {
      ...common,
      "content-security-policy": `${sources.join(" ")}; form-action 'self'; ${framedBy}`,
      // Also limits WebRTC, which the policy above can't. Not every browser knows this header.
      "connection-allowlist": `(${places.join(" ")})`,
    };
  }

  async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const app = findApp(request);
    if (!app) return refuse(response, 403, "There is no app at this address.");
    const { serve, icon, detail } = app.manifest;
    const policy = policyOf(app);
    // `policy` limits which servers an app can reach. Error pages get it too. Otherwise an app could show an error page
    // in a frame, and reach any server from there.
    for (const [name, value] of Object.entries(policy)) response.setHeader(name, value);
    // Parsing resolves `..` segments, but `..%2F` becomes `../` only when decoded here. So
    // `sendInside` must still check where a path ends up. This decoder also accepts malformed
    // escapes instead of throwing.
    const path = decodePath(new URL(`http://app${request.url}`).pathname);

    async function sendInside(folder: string, file: string, headers = {}): Promise<void> {
      // Both paths are resolved through their links before they are compared, so a link inside the
      // folder can't lead out of it. A missing file gets the same 404.
      const [root, real] = await Promise.all([
        realpath(folder),
        realpath(join(folder, file)).catch(() => null),
      ]);
      if (!real || !isInside(real, root)) return refuse(response, 404, "There is no such file.");
      await sendFile(request, response, real, {
        ...headers,
        "content-type": contentType(real),
        "cache-control": "no-cache",
      });
    }

    // Only files that the manifest names match, so this doesn't open the rest of the app's folder.
    const picture = [icon, ...detail.screenshots].find((file) => file && path === PICTURES + file);
    if (picture)
      return sendInside(app.dir, picture, {
        "content-security-policy": `${policy["content-security-policy"]}; sandbox`,
      });
    if (app.state.disabled) return refuse(response, 403, "This app is disabled.");
    // A service worker could serve pages without the policy.
    if (request.headers["service-worker"]) return refuse(response, 403, "Apps have no service workers.");
    // Such an app gets the frame page at every path, so the branches below are never reached for
    // it.
    if (serve.mode === "url")
      return void response.writeHead(200, { "content-type": "text/html" }).end(framePage(serve.url));
    if (path === APP_PING_PATH)
      return void response.writeHead(200, { "content-type": "text/html" }).end(PING_PAGE);
    if (path.startsWith(API)) return answerApi(app, path.slice(API.length), request, response);
    if (serve.mode === "node")
      return servers.of(app).use((socket) => passRequest(socket, request, response, policy));
    const folder = join(app.dir, serve.dir);
    // A folder stands for its index page: `/docs` becomes `/docs/index.html`.
    return sendInside(folder, (await isFolder(join(folder, path))) ? join(path, "index.html") : path);
  }

  async function answerApi(app: App, type: string, request: IncomingMessage, response: ServerResponse) {
    const json = { "content-type": "application/json" };
    try {
      if (type === "events") {
        // What `followRuns` returns is called when the response closes. The response stays open
        // until then.
        response.on(
          "close",
          api.followRuns(app, (event) => response.write(`data: ${JSON.stringify(event)}\n\n`)),
        );
        return response.writeHead(200, { "content-type": "text/event-stream" }).flushHeaders();
      }
      if (request.method !== "POST") throw new Error("This needs a POST.");
      let body = "";
      // With the encoding set, a character that is split between two chunks is still decoded
      // correctly.
      for await (const chunk of request.setEncoding("utf8")) {
        body += chunk;
        if (body.length > MAX_MESSAGE_BYTES) throw new Error("The message is too long.");
      }
      await api.ask(app, type, JSON.parse(body));
      response.writeHead(200, json).end('{"ok":true}');
    } catch (error) {
      response.writeHead(400, json).end(JSON.stringify({ ok: false, error: (error as Error).message }));
    }
  }

  async function upgrade(request: IncomingMessage, client: Duplex, head: Buffer): Promise<void> {
    const app = findApp(request);
    // An error thrown here reaches the browser as the 403 that the returned `upgrade` writes.
    if (!app || app.state.disabled || app.manifest.serve.mode !== "node")
      throw new Error("There is no such app.");
    await servers.of(app).use((socket) => passUpgrade(socket, request, client, head));
  }

  return {
    originOf,
    pictureUrl: (app: App, file: string) =>
      originOf(app) + PICTURES + file.split("/").map(encodeURIComponent).join("/"),
    serve: (request: IncomingMessage, response: ServerResponse) =>
      void serve(request, response).catch(() =>
        response.headersSent ? response.destroy() : refuse(response, 502, "The app doesn't answer."),
      ),
    upgrade: (request: IncomingMessage, client: Duplex, head: Buffer) =>
      void upgrade(request, client, head).catch(() => client.end("HTTP/1.1 403 Forbidden\r\n\r\n")),
  };
}

function refuse(response: ServerResponse, status: number, text: string): void {
  response
    .writeHead(status, { "content-type": "text/plain; charset=utf-8", "cache-control": "no-store" })
    .end(text);
}
