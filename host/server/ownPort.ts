import { randomInt } from "node:crypto";
import { readFile, rm, writeFile } from "node:fs/promises";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import { join } from "node:path";
import { replaceFile } from "../storage/replaceFile";

/** Lower ports are often used by other local servers, and higher ones by the system for outgoing connections. */
const PORT_RANGE = [20_000, 32_000] as const;

/**
 * Windows reserves whole ranges of ports for virtual machines, and different ranges after each restart. If the stored
 * port is among them, this start uses the port that is higher by this number. Further starts come to the same one, so
 * there is still only one host for a data folder.
 */
const NEXT_PORT = 1000;

/**
 * Listens on `wanted`, or else on the port that this data folder has used before. Browsers store data by address, so at
 * another port Vantre's windows lose their layout until they are back at the old one.
 *
 * Returns null if the port is taken, or if the system doesn't let programs use it.
 */
export async function listenOnOwnPort(dataDir: string, wanted?: number): Promise<Server | null> {
  const file = join(dataDir, "port");
  const stored = await readFile(file, "utf8").catch(() => null);
  const isPort = Number.isInteger(Number(stored)) && Number(stored) > 1023 && Number(stored) < 65_536;
  const port = wanted ?? (isPort ? Number(stored) : 0);
  if (port) {
    const server = await listen(port, wanted ? undefined : NEXT_PORT);
    if (server && port !== Number(stored)) await replaceFile(file, String(port));
    return server;
  }
  if (stored !== null) await rm(file, { force: true });
  const chosen = randomInt(...PORT_RANGE);
  const server = await listen(chosen);
  try {
    if (server) await writeFile(file, String(chosen), { flag: "wx" });
    return server;
  } catch (error) {
    server?.close();
    // Another process has started with this data folder at the same time and has chosen a port.
    if ((error as NodeJS.ErrnoException).code === "EEXIST") return null;
    throw error;
  }
}

/** If the system has reserved the port, tries the one that is higher by `next`. */
function listen(port: number, next?: number): Promise<Server | null> {
  const server = createServer();
  // The browser starts while the host is still loading. Requests that come now are kept until the host adds its own
  // "request" listener.
  const early: [IncomingMessage, ServerResponse][] = [];
  const keep = (...asked: (typeof early)[number]) => void early.push(asked);
  server.on("request", keep);
  server.on("newListener", function passOnEarly(event) {
    if (event !== "request") return;
    server.off("newListener", passOnEarly).off("request", keep);
    setImmediate(() => {
      for (const asked of early) server.emit("request", ...asked);
    });
  });
  return new Promise((resolve, reject) => {
    server.once("error", (error: NodeJS.ErrnoException) => {
      if (error.code === "EADDRINUSE") return resolve(null);
      if (error.code !== "EACCES") return reject(error);
      resolve(next && port + next < 65_536 ? listen(port + next, next) : null);
    });
    server.listen(port, "127.0.0.1", () => resolve(server));
  });
}
