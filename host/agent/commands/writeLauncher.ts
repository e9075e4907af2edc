import { chmod, mkdir } from "node:fs/promises";
import { dirname } from "node:path";
import { replaceFile } from "../../storage/replaceFile";
import { shellQuote } from "../../system/quote";

/** Writes a program for the agent's shell. The program runs Node with `args` and the arguments of the call. */
export async function writeLauncher(path: string, args: string[]): Promise<void> {
  await mkdir(dirname(path), { recursive: true });
  await replaceFile(path, `#!/bin/sh\nexec ${[process.execPath, ...args].map(shellQuote).join(" ")} "$@"\n`);
  await chmod(path, 0o755);
}
