import { mkdir, writeFile } from "node:fs/promises";
import { dirname, join, resolve } from "node:path";

export { type Hub, startHub } from "./hub";
export { tinyModel } from "./tinyModel";

async function put(path: string, content: string | Buffer, mode?: number): Promise<void> {
  await mkdir(dirname(path), { recursive: true });
  await writeFile(path, content, { mode });
}

/** Puts a stand-in where the host expects the engine. Its models answer what the test provider does. */
export function installFakeEngine(dataDir: string, providerAddress: string): Promise<void> {
  const server = resolve("tests/support/engine/fakeServer.mjs");
  const script = `#!/bin/sh\nexec "${process.execPath}" "${server}" ${providerAddress} "$@"\n`;
  return put(join(dataDir, "engine", "llama-server"), script, 0o755);
}

/** As a user does who has a model file already. */
export const putModel = (dataDir: string, id: string, content: string | Buffer): Promise<void> =>
  put(join(dataDir, "local-models", id, `${id}-Q8_0.gguf`), content);

/** Asks the stand-in about itself. */
export const fakeEngineAt = async (baseUrl = ""): Promise<{ pid: number; flags: string[] }> =>
  (await fetch(new URL("/process", baseUrl))).json() as never;
