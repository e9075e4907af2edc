import { randomUUID } from "node:crypto";
import { readFile } from "node:fs/promises";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import { extname, join, normalize, sep } from "node:path";
import { type WebSocket, WebSocketServer } from "ws";
import type { StartReads } from "../../contract";
import { packFrame, SocketClose } from "../../contract/wire";
import type { Caller } from "../channels";
import type { PageSocket, WindowRole, Windows } from "../windows/windows";

interface WindowServerOptions {
  port: number;
  /** part of every address, so that only who was given the address gets in */
  secret: string;
  /** the built window */
  root: string;
  windows: Windows;
  /** the origin that serves files and media */
  contentOrigin: string;
  startReads(role: WindowRole): StartReads | Promise<StartReads>;
  receive(caller: Caller, frame: Uint8Array): void;
}

export interface WindowServer {
  port: number;
  hostId: string;
  /** all that a browser needs to show a window */
  address: string;
  close(): Promise<void>;
}

const MIME: Record<string, string> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".json": "application/json",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".woff2": "font/woff2",
  ".ttf": "font/ttf",
  ".wasm": "application/wasm",
  ".map": "application/json",
};

const ROLES: readonly string[] = ["main", "dictation", "routine-executor"] satisfies WindowRole[];
const readRole = (value: string | null): WindowRole =>
  value && ROLES.includes(value) ? (value as WindowRole) : "main";

/** Largest frame a window may send; pasted pictures and whole chats travel in one. */
const MAX_FRAME_BYTES = 1024 * 1024 * 1024;

/**
 * Serves the window's page and its socket. The bridge behind the socket can run commands and hands out
 * keys, so a request needs the secret in its path, this server's own name as its host, and no other
 * page as its origin.
 */
export async function startWindowServer(options: WindowServerOptions): Promise<WindowServer> {
  const { secret, root, windows } = options;
  const hostId = randomUUID();
  const server = createServer((request, response) => {
    serve(request, response).catch(() => {
      if (!response.headersSent) response.writeHead(500);
      response.end();
    });
  });
  await new Promise<void>((resolve, reject) => {
    server.once("error", reject);
    server.listen(options.port, "127.0.0.1", resolve);
  });
  const port = (server.address() as { port: number }).port;
  const origin = `http://127.0.0.1:${port}`;
  const base = `/${secret}/`;

  const isOurs = ({ headers, url }: IncomingMessage) =>
    headers.host === `127.0.0.1:${port}` &&
    (headers.origin === undefined || headers.origin === origin) &&
    (headers["sec-fetch-site"] === undefined ||
      headers["sec-fetch-site"] === "same-origin" ||
      headers["sec-fetch-site"] === "none") &&
    url?.startsWith(base) === true;

  async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    if (!isOurs(request) || request.method !== "GET") return void response.writeHead(403).end();
    const url = new URL(request.url ?? "", origin);
    const path = normalize(decodeURIComponent(url.pathname.slice(base.length)) || "index.html");
    if (path.startsWith("..") || path.startsWith(sep)) return void response.writeHead(403).end();
    if (path === "index.html" && !url.searchParams.get("window")) {
      url.searchParams.set("window", firstFreeWindow());
      return void response.writeHead(302, { Location: url.pathname + url.search, ...PRIVATE }).end();
    }
    const file = await readFile(join(root, path)).catch(() => null);
    if (!file) return void response.writeHead(404).end();
    const body = path.endsWith(".html")
      ? await withStartReads(file.toString(), readRole(url.searchParams.get("role")))
      : file;
    response.writeHead(200, {
      "Content-Type": MIME[extname(path)] ?? "application/octet-stream",
      ...(path.startsWith("assets") ? { "Cache-Control": "private, max-age=31536000, immutable" } : PRIVATE),
      ...(path.endsWith(".html") ? { "Content-Security-Policy": policy } : {}),
      "X-Content-Type-Options": "nosniff",
      "Referrer-Policy": "no-referrer",
      "Cross-Origin-Resource-Policy": "same-origin",
    });
    response.end(body);
  }

  const { contentOrigin } = options;
  const policy = [
    "default-src 'self'",
    "style-src 'self' 'unsafe-inline'",
    `img-src 'self' data: blob: https: ${contentOrigin}`,
    `media-src 'self' data: blob: ${contentOrigin}`,
    "font-src 'self' data:",
    `connect-src 'self' ws://127.0.0.1:${port}`,
    "worker-src 'self' blob:",
    "frame-src http: https:",
    "frame-ancestors 'none'",
  ].join("; ");

  async function withStartReads(page: string, role: WindowRole): Promise<string> {
    const record = { reads: await options.startReads(role), role, contentOrigin };
    const json = JSON.stringify(record).replaceAll("<", "\\u003c");
    return page.replace("<!--start-->", () => `<script type="application/json" id="start">${json}</script>`);
  }

  function firstFreeWindow(): string {
    let number = 1;
    while (windows.isOpen(String(number))) number++;
    return String(number);
  }

  const sockets = new WebSocketServer({
    noServer: true,
    maxPayload: MAX_FRAME_BYTES,
    perMessageDeflate: false,
  });
  server.on("upgrade", (request, socket, head) => {
    const url = new URL(request.url ?? "", origin);
    const windowId = url.searchParams.get("window");
    const pageId = url.searchParams.get("page");
    const allowed = isOurs(request) && request.headers.origin === origin && url.pathname === `${base}socket`;
    if (!allowed || !windowId || !pageId) return void socket.end("HTTP/1.1 403 Forbidden\r\n\r\n");
    sockets.handleUpgrade(request, socket, head, (webSocket) =>
      attach(webSocket, { windowId, pageId, role: readRole(url.searchParams.get("role")) }),
    );
  });

  function attach(webSocket: WebSocket, page: Caller & { role: WindowRole }): void {
    const wire: PageSocket = {
      send: (frame) => webSocket.send(frame),
      close: (code, reason) => webSocket.close(code, reason),
    };
    wire.send(packFrame({ kind: "welcome", hostId }));
    windows.connect(page, wire);
    webSocket.on("message", (data: Buffer) => options.receive(page, data));
    webSocket.on("close", (code) => windows.disconnect(page.pageId, wire, code === 1001 || code === 1000));
    webSocket.on("error", () => webSocket.terminate());
  }

  return {
    port,
    hostId,
    address: `${origin}${base}`,
    close: async () => {
      for (const client of sockets.clients) client.close(SocketClose.HostQuits, "Vantre has quit.");
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
}

const PRIVATE = { "Cache-Control": "no-store" };
