import { chmod, mkdir } from "node:fs/promises";
import { dirname } from "node:path";
import { replaceFile } from "../../storage/replaceFile";
import { shellQuote } from "../../system/quote";

/**
 * Writes a small program that an agent can call in its shell. It runs Node with `args`, followed by the arguments of
 * the call.
 */
export async function writeLauncher(path: string, args: string[]): Promise<void> {
  await mkdir(dirname(path), { recursive: true });
  await replaceFile(path, `#!/bin/sh\nexec ${[process.execPath, ...args].map(shellQuote).join(" ")} "$@"\n`);
  await chmod(path, 0o755);
}
