/*
 * Runs `hostFetch` against real servers on the loopback address, and `proxyFor` against a table of
 * exemptions. The proxy is chosen by environment variables, so these are cleared before each test
 * and restored after it. In the proxy tests, a local server plays the proxy for names under
 * `.invalid`, and what it was asked shows which way a request took.
 */
import { once } from "node:events";
import { createServer, type IncomingMessage, type RequestListener, type Server } from "node:http";
import { type AddressInfo, createServer as createTcpServer, type Socket } from "node:net";
import { hostname } from "node:os";
import { text } from "node:stream/consumers";
import { gzipSync } from "node:zlib";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { hostFetch } from "./hostFetch";
import { proxyFor } from "./proxyFor";

const servers: Server[] = [];
/**
 * Port 0 lets the system pick a free port, so the address is known only after `listen`. The server
 * is also noted in `servers`, from which `afterEach` closes it.
 */
async function serve(listener: RequestListener) {
  const server = createServer(listener);
  servers.push(server);
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  return { server, address: `http://127.0.0.1:${(server.address() as AddressInfo).port}` };
}
beforeEach(() => {
  // Proxy settings of the shell that runs the tests would change the results. The pattern also
  // covers NO_PROXY and lower-case names.
  for (const name of Object.keys(process.env)) if (/_proxy$/i.test(name)) vi.stubEnv(name, undefined);
});
afterEach(() => {
  vi.unstubAllEnvs();
  // `splice(0)` empties the list, so the next test starts with none. `close` alone would wait for
  // answers that are still under way, such as the "half" one below.
  for (const server of servers.splice(0)) server.close().closeAllConnections();
});

it.each<[string, Record<string, string>, string, string]>([
  ["a secure address", { HTTPS_PROXY: "http://@" }, "https://a.invalid/x", "CONNECT a.invalid:443"],
  ["a proxy without a scheme", { https_proxy: "@" }, "https://a.invalid/x", "CONNECT a.invalid:443"],
  ["a plain address", { HTTP_PROXY: "http://@" }, "http://a.invalid/x", "GET http://a.invalid/x"],
  ["the proxy for all", { ALL_PROXY: "http://@" }, "https://a.invalid/x", "CONNECT a.invalid:443"],
])("takes the right way for %s", async (_what, env, address, asked) => {
  let seen: string | undefined;
  const note = ({ method, url }: IncomingMessage) => {
    seen = `${method} ${url}`;
  };
  const proxy = await serve((request, response) => {
    note(request);
    response.end();
  });
  // Node reports a CONNECT request by this event and doesn't pass it to the listener above. Secure
  // addresses therefore arrive here, plain ones there.
  proxy.server.on("connect", (request, socket) => {
    note(request);
    socket.end("HTTP/1.1 403 Forbidden\r\n\r\n");
  });
  for (const [name, value] of Object.entries(env))
    vi.stubEnv(name, value.replace("@", new URL(proxy.address).host));
  // A refused tunnel makes the call fail, which doesn't matter here. Only the recorded request
  // counts.
  await hostFetch(address).catch(() => {});
  expect(seen).toBe(asked);
});

it.each([
  ["https://a.invalid/", 403],
  ["https://a.invalid/", 407],
  ["http://a.invalid/", 407],
])("doesn't take a proxy's refusal for the answer of %s: %i", async (address, status) => {
  const logins: string[] = [];
  // `slice(6)` cuts off "Basic ", and the rest is the login in Base64.
  const note = ({ headers }: IncomingMessage) =>
    logins.push(atob(headers["proxy-authorization"]?.slice(6) ?? ""));
  const proxy = await serve((request, response) => {
    note(request);
    response.writeHead(status).end();
  });
  proxy.server.on("connect", (request, socket) => {
    note(request);
    socket.end(`HTTP/1.1 ${status} No\r\n\r\n`);
  });
  // In the password, "%40" stands for "@", but "%x" is no valid escape and must stay as it is. So
  // "p%40ss100%x" has to arrive as "p@ss100%x".
  vi.stubEnv("ALL_PROXY", proxy.address.replace("//", "//me:p%40ss100%x@"));
  await expect(hostFetch(address)).rejects.toThrow(`Connection error: the proxy answered ${status}`);
  // The single entry also shows that the refused request wasn't sent a second time.
  expect(logins).toEqual(["me:p@ss100%x"]);
});

it.each([
  ["", "http://localhost:1/", true],
  ["", "http://127.evil.invalid/", false],
  ["other, corp.invalid", "https://git.corp.invalid/", true],
  [".corp.invalid", "https://corp.invalid/", true],
  ["corp.invalid", "https://notcorp.invalid/", false],
  ["corp.invalid:8443", "https://corp.invalid/", false],
  ["192.0.2.0/24", "http://192.0.2.7:8000/", true],
  ["192.0.2.0/24", "https://corp.invalid/", false],
  ["192.0.2.0/-1", "http://192.0.2.7/", false],
  ["other;192.0.*", "http://192.0.2.7/", true],
  ["[2001:db8::1]:80", "http://[2001:db8::1]/", true],
  ["corp.invalid", "https://corp.invalid./", true],
  ["", `http://${hostname()}:8000/`, true],
  ["*", "https://corp.invalid/", true],
])("with NO_PROXY=%j, goes to %s directly: %s", (exempt, address, isDirect) => {
  vi.stubEnv("ALL_PROXY", "socks5://proxy.invalid");
  vi.stubEnv("NO_PROXY", exempt);
  expect(proxyFor(new URL(address))).toBe(isDirect ? "" : "socks5://proxy.invalid");
});

it("follows a redirect to another origin with the form, and without the keys", async () => {
  const other = await serve(async (request, response) => {
    response.setHeader("content-encoding", "gzip");
    // The answer echoes the headers and the body it was sent. As it's compressed, `json()` can
    // read it only if `hostFetch` has unpacked it.
    response.end(gzipSync(JSON.stringify({ ...request.headers, body: await text(request) })));
  });
  // A 307 keeps the method and the body. The other port makes it another origin, so the keys must
  // be dropped, while `range` is harmless and stays.
  const first = await serve((_request, response) =>
    response.writeHead(307, { location: other.address }).end(),
  );
  const headers = { authorization: "Bearer k", "x-api-key": "k", range: "bytes=5-" };
  const response = await hostFetch(first.address, {
    method: "POST",
    headers,
    body: new URLSearchParams("a=1"),
  });
  const seen = await response.json();
  expect(seen).toMatchObject({
    range: "bytes=5-",
    body: "a=1",
    "content-type": expect.stringMatching(/form/),
  });
  expect([seen.authorization, seen["x-api-key"], response.url]).toEqual([
    undefined,
    undefined,
    `${other.address}/`,
  ]);
});

it("is led to this machine by no server elsewhere, and from here to none", async () => {
  const visits: string[] = [];
  const local = await serve(({ url = "" }, response) => {
    visits.push(url);
    response.end();
  });
  const elsewhere = await serve((_request, response) =>
    response.writeHead(302, { Location: `${local.address}/delete` }).end(),
  );
  // As the proxy, `elsewhere` answers for shop.invalid, so its redirect seems to come from another
  // machine.
  vi.stubEnv("HTTP_PROXY", elsewhere.address);
  await expect(hostFetch("http://shop.invalid/")).rejects.toThrow("redirects to a server of this machine");
  expect(visits).toEqual([]);
  // Asked directly, the same server counts as local, so its redirect to this machine is followed.
  await hostFetch(elsewhere.address);
  expect(visits).toEqual(["/delete"]);

  const leaking = await serve((_request, response) =>
    response.writeHead(302, { Location: "http://shop.invalid/?secret" }).end(),
  );
  await expect(hostFetch(leaking.address)).rejects.toThrow("redirects to a server elsewhere");
});

it("ends an answer under way with the signal's reason", async () => {
  // The answer is begun but not ended, so `text()` stays pending until the abort.
  const { address } = await serve((_request, response) => response.write("half"));
  const controller = new AbortController();
  const reading = (await hostFetch(address, { signal: controller.signal })).text();
  controller.abort(new Error("enough"));
  await expect(reading).rejects.toThrow("enough");
});

it("gives up on a server that accepts the connection and then never answers the TLS handshake", async () => {
  // Only these two timers are faked. The sockets go on working in real time.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const server = createTcpServer().listen(0, "127.0.0.1");
  try {
    await once(server, "listening");
    const fetching = hostFetch(`https://127.0.0.1:${(server.address() as AddressInfo).port}/`);
    // The expectation is attached before the clock moves, so the rejection already has a handler
    // when it comes.
    const failure = expect(fetching).rejects.toThrow("ETIMEDOUT");
    const [socket] = (await once(server, "connection")) as [Socket];
    // The first bytes are the client's part of the handshake. From here on, it waits for a server
    // that stays silent.
    await once(socket, "data");
    vi.advanceTimersByTime(15_000);
    await failure;
  } finally {
    vi.useRealTimers();
    server.close();
  }
});

it("sends a large request again if the server has just closed the kept connection", async () => {
  const { server, address } = await serve(async (request, response) =>
    response.end(String((await text(request)).length)),
  );
  const sockets: Socket[] = [];
  server.on("connection", (socket) => sockets.push(socket));
  await (await hostFetch(address)).text();
  const body = "x".repeat(8 * 1024 * 1024);
  // There's no pause between this and the next request, so the client may still take the kept
  // connection for usable.
  for (const socket of sockets) socket.destroy();
  const response = await hostFetch(address, { method: "POST", body });
  // Two connections in all: the destroyed one and the one over which the whole body of 8,388,608
  // characters arrived.
  expect([await response.text(), sockets.length]).toEqual([String(body.length), 2]);
});

it("opens a new connection once the computer has slept", async () => {
  const { server, address } = await serve((_request, response) => response.end());
  let connections = 0;
  server.on("connection", () => connections++);
  const ask = async () => (await hostFetch(address)).text();
  await ask();
  await ask();
  // The second request came over the connection of the first, so a later increase is due to the
  // clock alone.
  expect(connections).toBe(1);
  // Sleep stops timers, but not the clock.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 3_600_000 });
  // An hour is more than the 60 seconds for which `agentFor` reuses an agent, so it creates a new
  // one.
  await ask().finally(() => vi.useRealTimers());
  expect(connections).toBe(2);
});
