import { mkdtemp, rm } from "node:fs/promises";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import { listenOnOwnPort } from "./ownPort";

it("leaves nobody waiting who asks before the host can answer", async () => {
  const dataDir = await mkdtemp(join(tmpdir(), "vantre-"));
  onTestFinished(() => rm(dataDir, { recursive: true }));
  let server = await listenOnOwnPort(dataDir);
  // The port that it chose by chance may be another test's.
  while (!server) server = await listenOnOwnPort(dataDir);
  onTestFinished(() => void server.close());
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;

  await expect(fetch(address)).rejects.toThrow("fetch failed");
  server.on("request", (_, response) => response.end("Ready"));
  expect(await (await fetch(address)).text()).toBe("Ready");
});
