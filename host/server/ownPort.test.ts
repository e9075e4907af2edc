/*
 * Runs `listenOnOwnPort` with real servers and a fresh data folder for each test. The port stored
 * in that folder links one start to the next, so the order of the starts in the second test
 * matters. In the loops, null means that a randomly chosen port couldn't be used, and another is
 * tried.
 */
import { subscribe } from "node:diagnostics_channel";
import { mkdtemp, rm } from "node:fs/promises";
import { type AddressInfo, Server } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it, onTestFinished, vi } from "vitest";
import { listenOnOwnPort } from "./ownPort";

it("answers whoever asked before the host could", async () => {
  const dataDir = await mkdtemp(join(tmpdir(), "vantre-"));
  onTestFinished(() => rm(dataDir, { recursive: true, maxRetries: 10 }));
  let server = await listenOnOwnPort(dataDir);
  // The port is chosen at random, so another test may use it.
  while (!server) server = await listenOnOwnPort(dataDir);
  onTestFinished(() => void server.close());
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;

  // Subscribed before `fetch`, so the event can't be missed. Once it has fired, the request has
  // reached the server, and the listener added below sees it only because `listen` kept it.
  const asked = new Promise((resolve) => subscribe("http.server.request.start", resolve));
  const answer = fetch(address);
  await asked;
  server.on("request", (_, response) => response.end("Ready"));
  expect(await (await answer).text()).toBe("Ready");
});

it("uses another port only as long as the system has reserved the stored one", async () => {
  const dataDir = await mkdtemp(join(tmpdir(), "vantre-"));
  onTestFinished(() => rm(dataDir, { recursive: true, maxRetries: 10 }));
  const reserve = () =>
    vi.spyOn(Server.prototype, "listen").mockImplementationOnce(function (this: Server) {
      const refusal = Object.assign(new Error("listen EACCES: permission denied"), { code: "EACCES" });
      setImmediate(() => this.emit("error", refusal));
      return this;
    });
  const start = async () => {
    let server = await listenOnOwnPort(dataDir);
    while (!server) server = await listenOnOwnPort(dataDir);
    const { port } = server.address() as AddressInfo;
    await new Promise((resolve) => server.close(resolve));
    return port;
  };
  reserve();
  const first = await start();
  // If the first start stored 25000, this refusal leads to 26000. The file keeps 25000, so the
  // next start returns there.
  reserve();
  expect(await start()).toBe(first + 1000);
  expect(await start()).toBe(first);
  // A wanted port gets no substitute, so one refusal gives null.
  reserve();
  expect(await listenOnOwnPort(dataDir, first)).toBeNull();
});
