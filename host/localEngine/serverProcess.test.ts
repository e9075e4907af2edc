/*
 * Checks that `startServer` reports a server as up only if the port belongs to the host's own
 * account. User 0 is falsy, so that server stays root like the test, while 65534 changes its
 * account before it listens. Root is needed for this change.
 */
import { expect, it } from "vitest";
import { hostFetch } from "../network/hostFetch";
import { freePort, startServer } from "./serverProcess";

const SERVER = `
  const [port, user] = process.argv.slice(1).map(Number);
  if (user) process.setuid(user);
  require("http").createServer((_, response) => response.end()).listen(port, "127.0.0.1");`;

it.runIf(process.platform === "linux" && process.getuid?.() === 0)(
  "takes no program of another account for the engine that it has started",
  async () => {
    for (const [user, isUp] of [
      [0, true],
      [65534, false],
    ]) {
      const port = await freePort();
      const life = new AbortController();
      const flags = ["-e", SERVER, `${port}`, `${user}`];
      const server = startServer({ program: process.execPath, flags, port }, life.signal);
      await expect.poll(() => hostFetch(`http://127.0.0.1:${port}/health`).catch(() => null)).not.toBeNull();
      // For the foreign server `isUp` stays pending while the process runs, so one second without
      // an answer counts as false.
      const first = await Promise.race([
        server.isUp,
        new Promise((resolve) => setTimeout(resolve, 1000, false)),
      ]);
      life.abort();
      await server.ended;
      expect(first).toBe(isUp);
    }
  },
);
