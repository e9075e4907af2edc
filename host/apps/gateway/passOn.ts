import { request as ask, type IncomingMessage, type ServerResponse } from "node:http";
import { connect } from "node:net";
import type { Duplex } from "node:stream";
import { pipeline } from "node:stream/promises";
import { freeStreamedMemory } from "../../network/freeStreamedMemory";

/**
 * Vantre's window shows an app in a frame, and the app counts as another site there. Browsers refuse the cookies of
 * such a frame unless they are marked as "Partitioned". This adds the mark.
 */
const partitioned = (cookie: string) =>
  `${cookie.replace(/;\s*(?:samesite|secure|partitioned|domain)\b[^;]*/gi, "")}; SameSite=None; Secure; Partitioned`;

/**
 * Passes a browser's request on to the server that belongs to an app, and passes the server's answer back to
 * the browser. The headers in `policy` are added to the answer. They limit which other servers the app's page
 * can reach.
 */
export function passRequest(
  socketPath: string,
  request: IncomingMessage,
  response: ServerResponse,
  policy: Record<string, string>,
): Promise<void> {
  return new Promise((resolve, reject) => {
    const { method, url: path, headers } = request;
    const passed = ask({ socketPath, method, path, headers, agent: false }, (answer) => {
      const {
        connection: _connection,
        "x-frame-options": _frames,
        "set-cookie": cookies,
        // These headers would make the browser send reports to addresses that the app may not reach.
        "content-security-policy-report-only": _reportOnly,
        "reporting-endpoints": _endpoints,
        "report-to": _reportTo,
        nel: _networkErrors,
        ...kept
      } = answer.headers;
      const own = [kept["content-security-policy"] ?? []]
        .flat()
        .join(", ")
        .replace(/\breport-(?:uri|to)\b[^;,]*/gi, "");
      try {
        response.writeHead(answer.statusCode ?? 502, {
          ...kept,
          ...policy,
          // The browser applies both policies, so the app's own one can only forbid more.
          "content-security-policy": [policy["content-security-policy"], own].filter(Boolean).join(", "),
          ...(cookies && { "set-cookie": cookies.map(partitioned) }),
        });
      } catch (error) {
        return reject(error);
      }
      if (kept["content-type"]?.startsWith("text/event-stream")) response.flushHeaders();
      pipeline(answer, response).then(resolve, reject);
      answer.on("data", freeStreamedMemory);
    });
    passed.on("error", reject);
    response.on("close", () => passed.destroy());
    request.pipe(passed).on("upgrade", (_answer, socket) => {
      socket.destroy();
      reject(new Error("The app switched protocols unasked."));
    });
    request.on("data", freeStreamedMemory);
  });
}

/** Connects a WebSocket of the app's page with the app's server. Resolves when this connection ends. */
export async function passUpgrade(
  socketPath: string,
  request: IncomingMessage,
  client: Duplex,
  head: Buffer,
): Promise<void> {
  const server = connect(socketPath);
  const fields = request.rawHeaders.map((text, index) => (index % 2 ? `${text}\r\n` : `${text}: `));
  server.write(`${request.method} ${request.url} HTTP/1.1\r\n${fields.join("")}\r\n`, "latin1");
  server.write(head);
  await pipeline(client, server, client).catch(() => {});
}
