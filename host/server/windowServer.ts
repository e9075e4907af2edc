import { randomUUID } from "node:crypto";
import { readFile } from "node:fs/promises";
import type { IncomingMessage, Server, ServerResponse } from "node:http";
import { join, normalize, sep } from "node:path";
import type { Duplex, Readable } from "node:stream";
import { gunzipSync } from "node:zlib";
import { type WebSocket, WebSocketServer } from "ws";
import { normalizePreferences, type PictureProblem, type SavedMedia, type StartReads } from "../../contract";
import { packFrame, SocketClose } from "../../contract/wire";
import type { Caller } from "../channels";
import { contentType } from "../disk/contentType";
import { pageThatLeadsTo } from "../windows/pageThatLeadsTo";
import type { Page, PageSocket, WindowRole, Windows } from "../windows/windows";
import type { ContentServer } from "./contentServer";
import { createProof } from "./hostProof";
import { pageWire } from "./pageWire";
import { sendFile } from "./sendFile";
import type { WindowAddresses } from "./windowAddresses";
import { windowPolicy } from "./windowPolicy";

export interface WindowServerOptions {
  server: Server;
  addresses: WindowAddresses;
  /** the key with which the host proves to Vantre's windows that no other program has taken its port */
  hostKey: string;
  /** the folder with the built files of Vantre's window */
  root: string;
  windows: Windows;
  content: ContentServer;
  /** serves apps, which use the same port with their own host names */
  gateway: {
    /** Whether a request is for an app, and not for the window's server. */
    takes(request: IncomingMessage): boolean;
    serve(request: IncomingMessage, response: ServerResponse): void;
    upgrade(request: IncomingMessage, socket: Duplex, head: Buffer): void;
  };
  /** returns the data that a window with this role needs at its start, such as the settings */
  startReads(role: WindowRole): StartReads;
  reportFailure(error: unknown): void;
  /** handles a frame, which is one packed message of a page; throws if the bytes aren't a frame */
  receive(caller: Caller, frame: Uint8Array): void;
  /** stores an attachment in a chat's folder; returns its file name there, or why a picture can't be used */
  saveMedia(
    project: string,
    chatId: string,
    file: Readable,
    name: string,
    type: string,
  ): Promise<SavedMedia | PictureProblem>;
  /**
   * Called when the user starts Vantre while it's already running. Opens the file or folder that this second start was
   * asked to open. Returns the address that the second start prints.
   */
  open(request: string): Promise<string>;
}

export interface WindowServer {
  /** asks the windows to end, and gives them time to send their last frames */
  close(): Promise<void>;
}

const ROLES: readonly string[] = [
  "main",
  "dictation",
  "routine-executor",
  "storage-migration",
] satisfies WindowRole[];
const readRole = (value: string | null): WindowRole =>
  value && ROLES.includes(value) ? (value as WindowRole) : "main";

/** The largest frame that a window may send. A model's whole prompt or an attached document is a single frame. */
const MAX_FRAME_BYTES = 1024 * 1024 * 1024;
const TIME_TO_CLOSE_MS = 1000;
const NEVER_STORED = { "Cache-Control": "no-store" };
/**
 * Headers for the window's built files. Browsers may keep such a file for good, since a file with another content has
 * another name.
 */
const KEPT = { "Cache-Control": "private, max-age=31536000, immutable" };

/**
 * Serves the page that all of Vantre's windows show, and the socket through which the page talks to the host. Whoever
 * has this socket can run commands and read API keys. So a request must contain a secret path, and mustn't come from
 * another website.
 */
export function startWindowServer(options: WindowServerOptions): WindowServer {
  const { server, addresses, root, windows, content, gateway, hostKey } = options;
  const { port, origin, base } = addresses;
  const prove = createProof(hostKey, origin);

  // Another website can make its own host name lead to this machine. So a request is only accepted if it names this
  // server's address as its host.
  const namesThisServer = ({ headers }: IncomingMessage) =>
    headers.host === `127.0.0.1:${port}` && (headers.origin === undefined || headers.origin === origin);
  const comesFromHere = (request: IncomingMessage) =>
    namesThisServer(request) &&
    ["same-origin", "none", undefined].includes(request.headers["sec-fetch-site"] as string | undefined);

  const answer = (request: IncomingMessage, response: ServerResponse) => {
    if (gateway.takes(request)) return gateway.serve(request, response);
    serve(request, response).catch((error: Error) => {
      options.reportFailure(error);
      if (response.headersSent) return void response.end();
      // The error's text can be sent, since only requests with the secret path get this far.
      response.writeHead(500, { ...SAFE, "Content-Type": "text/plain" }).end(error.message);
    });
  };
  server.on("request", answer);

  async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const url = readUrl(request);
    if (!namesThisServer(request) || !url) return refuse(response);
    const windowId = addresses.redeem(url.pathname.slice(1));
    if (windowId) return leadOn(response, `${base}?window=${encodeURIComponent(await windowId)}`);
    if (!comesFromHere(request)) return refuse(response);
    if (url.pathname === "/proof") {
      response.writeHead(200, { ...SAFE, ...NEVER_STORED, "Content-Type": "text/plain" });
      return void response.end(prove(url.searchParams.get("challenge") ?? ""));
    }
    if (!url.pathname.startsWith(base)) return refuse(response);
    const path = normalize(decodeURIComponent(url.pathname.slice(base.length)) || "index.html");
    if (request.method === "POST" && path === "open")
      return void response.end(await options.open((await readBody(request)).toString()));
    if (request.method === "POST" && path === "frame") return takeLastFrame(url, request, response);
    if (request.method === "POST" && path === "media") return takeMedia(url, request, response);
    if (request.method === "POST" && path === "start") return serveStartReads(url, response);
    if (request.method !== "GET" || path.startsWith("..") || path.startsWith(sep)) return refuse(response);
    if (path === "index.html") return serveWindow(url, response);
    if (path === "migration.html") return servePage(path, response);
    const headers = { ...SAFE, "Content-Type": contentType(path), ...KEPT };
    // The file is sent in pieces, since the memory of a whole file is freed late. It would pile up, because each run of
    // a routine (a task at set times) loads all files again.
    await sendFile(request, response, join(root, path), headers).catch(() =>
      response.headersSent ? response.destroy() : response.writeHead(404).end(),
    );
  }

  async function servePage(name: string, response: ServerResponse, complete = (page: string) => page) {
    const page = await readFile(join(root, name), "utf8");
    response.writeHead(200, {
      ...SAFE,
      ...NEVER_STORED,
      "Content-Security-Policy": windowPolicy(port, content.origin, page),
      "Content-Type": contentType(name),
    });
    response.end(complete(page));
  }

  async function serveWindow(url: URL, response: ServerResponse): Promise<void> {
    const known = url.searchParams.get("window");
    const role = readRole(url.searchParams.get("role"));
    const windowId = role === "main" ? windows.expectPage(known) : (known ?? `${role}-${randomUUID()}`);
    if (!known) {
      url.searchParams.set("window", windowId);
      return redirect(response, url.pathname + url.search);
    }
    const record = { role, contentServer: content.address };
    const json = JSON.stringify(record).replaceAll("<", "\\u003c");
    // The browser shows the page before its scripts run, so the theme and language are written into the HTML.
    const { theme, language } = normalizePreferences(
      options.startReads(role)["store:getInitialState-sync"].preferences,
    );
    await servePage("index.html", response, (page) =>
      page
        .replace('<html lang="en"', `<html lang="${language}" data-theme="${theme}"`)
        .replace("<!--start-->", () => `<script type="application/json" id="start">${json}</script>`),
    );
  }

  /**
   * Sends what a page reads at its start, including API keys. This needs a POST request, so that opening the address in
   * a browser doesn't show the keys.
   */
  function serveStartReads(url: URL, response: ServerResponse): void {
    const role = readRole(url.searchParams.get("role"));
    // The page for "storage-migration" only moves old settings, and needs no data.
    const reads = role === "storage-migration" ? {} : options.startReads(role);
    response.writeHead(200, { ...SAFE, ...NEVER_STORED, "Content-Type": "application/json" });
    response.end(JSON.stringify({ hostKey, reads }));
  }

  /** Receives the last frame of a page that is being closed, since its socket may not deliver it any more. */
  async function takeLastFrame(url: URL, request: IncomingMessage, response: ServerResponse): Promise<void> {
    const page = readPage(url);
    if (!page) return refuse(response);
    options.receive(page, gunzipSync(await readBody(request)));
    response.end();
  }

  async function takeMedia(url: URL, request: IncomingMessage, response: ServerResponse): Promise<void> {
    const [project, chatId, name, type] = ["project", "chatId", "name", "type"].map(
      (part) => url.searchParams.get(part) ?? "",
    );
    if (!project || !chatId) return void response.writeHead(400).end();
    response.end(JSON.stringify(await options.saveMedia(project, chatId, request, name, type)));
  }

  const sockets = new WebSocketServer({
    noServer: true,
    maxPayload: MAX_FRAME_BYTES,
    perMessageDeflate: false,
  });
  server.on("upgrade", (request, socket, head) => {
    socket.on("error", () => socket.destroy());
    if (gateway.takes(request)) return gateway.upgrade(request, socket, head);
    const url = readUrl(request);
    const page = url && readPage(url);
    const allowed =
      comesFromHere(request) && request.headers.origin === origin && url?.pathname === `${base}socket`;
    if (!allowed || !page) return void socket.end("HTTP/1.1 403 Forbidden\r\n\r\n");
    const proof = prove(url.searchParams.get("challenge") ?? "");
    sockets.handleUpgrade(request, socket, head, (webSocket) => attach(webSocket, page, proof));
  });

  const wires = new WeakMap<WebSocket, PageSocket>();

  function attach(webSocket: WebSocket, page: Page, proof: string): void {
    const wire = pageWire(webSocket);
    wires.set(webSocket, wire);
    webSocket.on("message", (data: Buffer) => {
      try {
        options.receive(page, data);
      } catch {
        webSocket.close(SocketClose.NoFrame, "This isn't what a window sends.");
      }
    });
    webSocket.on("close", (code) => windows.disconnect(page.pageId, wire, code === 1001 || code === 1000));
    webSocket.on("error", () => webSocket.terminate());
    wire.send([packFrame({ kind: "welcome", pageIsKnown: windows.has(page.pageId), proof })]);
    windows.connect(page, wire);
  }

  return {
    close: async () => {
      // This process keeps its port until it ends. If Vantre is started again, the new process waits for the port. So
      // two processes never write to the data folder at the same time.
      server.removeListener("request", answer).removeAllListeners("upgrade");
      for (const client of sockets.clients) wires.get(client)?.send([packFrame({ kind: "quit" })]);
      const end = Date.now() + TIME_TO_CLOSE_MS;
      while (sockets.clients.size > 0 && Date.now() < end)
        await new Promise((resolve) => setTimeout(resolve, 10));
      for (const client of sockets.clients) client.terminate();
      server.closeAllConnections();
    },
  };
}

const SAFE = {
  // Browsers look up the hosts of links before anybody clicks. A model could write a link whose host contains words of
  // the chat, and the look-up would reveal them.
  "X-DNS-Prefetch-Control": "off",
  "X-Content-Type-Options": "nosniff",
  "Referrer-Policy": "no-referrer",
  "Cross-Origin-Resource-Policy": "same-origin",
};

function readUrl(request: IncomingMessage): URL | null {
  try {
    return new URL(`http://127.0.0.1${request.url}`);
  } catch {
    return null;
  }
}

function readPage({ searchParams }: URL): Page | null {
  const windowId = searchParams.get("window");
  const pageId = searchParams.get("page");
  return windowId && pageId ? { windowId, pageId, role: readRole(searchParams.get("role")) } : null;
}

async function readBody(request: IncomingMessage): Promise<Buffer> {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk);
  return Buffer.concat(chunks);
}

function redirect(response: ServerResponse, location: string): void {
  response.writeHead(302, { Location: location, ...NEVER_STORED }).end();
}

/**
 * The browser comes here from a local file, which `openPrivately.ts` has written. If it were redirected to the window's
 * address, it would name this file as the origin of its request, and the request would be refused. So it gets a page
 * that opens the address.
 */
function leadOn(response: ServerResponse, location: string): void {
  response.writeHead(200, { ...SAFE, ...NEVER_STORED, "Content-Type": "text/html; charset=utf-8" });
  response.end(pageThatLeadsTo(location));
}

function refuse(response: ServerResponse): void {
  response.writeHead(403, { "Content-Type": "text/plain; charset=utf-8", ...NEVER_STORED });
  response.end("This address isn't valid, or not any more. Start Vantre again and use the window it opens.");
}
