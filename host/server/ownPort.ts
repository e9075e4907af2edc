import { randomInt } from "node:crypto";
import { readFile, rm, writeFile } from "node:fs/promises";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import { join } from "node:path";
import { replaceFile } from "../storage/replaceFile";

/**
 * Where a data folder's port is chosen: below the ports that systems give to outgoing connections, and above those
 * that local servers usually have.
 */
const PORT_RANGE = [20_000, 32_000] as const;

/**
 * Listens on the data folder's own port. The first start chooses it and later ones keep it, because
 * browsers store by address what a window remembers, such as its layout. Answers null when the port is
 * taken: by an earlier start on the same folder, or by another program.
 */
export async function listenOnOwnPort(dataDir: string, wanted?: number): Promise<Server | null> {
  const file = join(dataDir, "port");
  const stored = await readFile(file, "utf8").catch(() => null);
  const isPort = Number.isInteger(Number(stored)) && Number(stored) > 1023 && Number(stored) < 65_536;
  const port = wanted ?? (isPort ? Number(stored) : 0);
  if (port) {
    const server = await listen(port);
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
    // Another start on this data folder has chosen its port meanwhile.
    if ((error as NodeJS.ErrnoException).code === "EEXIST") return null;
    throw error;
  }
}

function listen(port: number): Promise<Server | null> {
  const server = createServer();
  // The port is taken before the host can answer. Requests that come this early are kept until it can.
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
    server.once("error", (error: NodeJS.ErrnoException) =>
      error.code === "EADDRINUSE" ? resolve(null) : reject(error),
    );
    server.listen(port, "127.0.0.1", () => resolve(server));
  });
}
