/*
 * Checks that a tool call fails promptly when the server's event stream ends, breaks off or dies
 * with the server. A small HTTP server completes the handshake properly, and only the answer to
 * `tools/call` differs from case to case.
 */
import { once } from "node:events";
import { createServer, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import { expect, it, onTestFinished } from "vitest";
import { openSession } from "./session";
import { webTransport } from "./webTransport";

const events = { roots: async () => [], onListChanged: () => {}, onClosed: () => {} };

/** Opens a session with a server that answers tool calls through `answerCall`. */
async function connect(answerCall: (response: ServerResponse, stop: () => void) => void) {
  const server = createServer(async (request, response) => {
    // The client also tries a GET for a standing event stream; 405 tells it that there is none.
    if (request.method !== "POST") return response.writeHead(405).end();
    const { id, method, params } = JSON.parse(await text(request));
    // Messages without an id are notifications, which get no answer.
    if (id === undefined) return response.writeHead(202).end();
    response.writeHead(200, { "content-type": "text/event-stream" });
    if (method === "tools/call") return answerCall(response, stop);
    // Returning `params` repeats the protocol version that the client asked for, so the handshake
    // succeeds with whichever version the library uses.
    const result = { ...params, capabilities: {}, serverInfo: { name: "s", version: "1" } };
    response.end(`data: ${JSON.stringify({ jsonrpc: "2.0", id, result })}\n\n`);
  });
  const stop = () => {
    server.close();
    // `close` alone only refuses new connections and would leave the open stream running.
    server.closeAllConnections();
  };
  onTestFinished(stop);
  await once(server.listen(0, "127.0.0.1"), "listening");
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  return openSession(webTransport({ type: "http", url }), events);
}

// In the last case the event carries an id, from which a client may resume the stream, so the
// failure must come from the server being gone.
it.each<[string, Parameters<typeof connect>[0], RegExp]>([
  ["ends its answer without a word", (response) => response.end(), /lost/],
  ["breaks off", (response) => response.write('data: {"json', () => response.destroy()), /lost/],
  [
    "dies, though its stream could go on",
    (response, stop) => response.write("id: 1\ndata:\n\n", stop),
    /closed/,
  ],
])("fails a call at once when the server %s", async (_what, answerCall, message) => {
  const session = await connect(answerCall);
  await expect(session.request("tools/call", { name: "t" })).rejects.toThrow(message);
  await session.close();
});
