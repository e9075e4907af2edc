import { spawn } from "node:child_process";
import { once } from "node:events";
import { type AddressInfo, createServer } from "node:net";
import { resolve } from "node:path";
import type { McpServerConfig } from "../../../contract";

export const REFERENCE_SERVER = resolve("node_modules/@modelcontextprotocol/server-everything/dist/index.js");

/** The protocol's own server that has a little of everything, as a program. */
export const referenceConfig: McpServerConfig = {
  command: process.execPath,
  args: [REFERENCE_SERVER, "stdio"],
};

async function freePort(): Promise<number> {
  const server = createServer();
  await once(server.listen(0, "127.0.0.1"), "listening");
  const { port } = server.address() as AddressInfo;
  await once(server.close(), "close");
  return port;
}

/** The same at an address. Started again on its port, it knows none of its sessions. */
export async function startReferenceServer(type: "http" | "sse", atPort?: number) {
  const port = atPort ?? (await freePort());
  const child = spawn(process.execPath, [REFERENCE_SERVER, type === "http" ? "streamableHttp" : "sse"], {
    env: { PORT: String(port) },
    stdio: ["ignore", "ignore", "pipe"],
  });
  const ended = once(child, "exit");
  await new Promise((ready) =>
    child.stderr.on("data", (text) => String(text).includes(`port ${port}`) && ready(0)),
  );
  return {
    port,
    config: { type, url: `http://127.0.0.1:${port}/${type === "http" ? "mcp" : "sse"}` },
    async kill() {
      child.kill("SIGKILL");
      await ended;
    },
  };
}
