import { existsSync } from "node:fs";
import { mkdir } from "node:fs/promises";
import { takeDataFolder, wasKilled } from "./instance";
import { type Options, readOptions, USAGE } from "./options";
import { openEarlyWindow } from "./windows/earlyWindow";

/** Starts the host. This file imports only what is needed at once; the rest is loaded while the browser starts. */
async function main(options: Options): Promise<void> {
  const { dataDir, port, target, openWindow } = options;
  if (target && !existsSync(target)) throw new Error(`There is no file or folder ${target}.`);
  await mkdir(dataDir, { recursive: true, mode: 0o700 });
  const server = await takeDataFolder(dataDir, port, { target, openWindow });
  if (typeof server === "string") return console.log(`Ready: ${server}`);
  // If the browser can't be started here, `openHost` tries once more and reports a failure.
  const earlyWindow =
    openWindow && !wasKilled(dataDir) ? await openEarlyWindow(server, dataDir).catch(() => null) : null;
  const { openHost } = await import("./openHost");
  await openHost(options, server, earlyWindow);
}

function fail(error: Error): void {
  console.error(error.message);
  process.exit(1);
}

/** Adds the data folder's path to an error about this folder, since the system's own message can lack the path. */
function nameFolder(error: NodeJS.ErrnoException, dataDir: string): Error {
  const { syscall, path = dataDir, message } = error;
  const isAbout = path.startsWith(dataDir) || dataDir.startsWith(path);
  if (!syscall || syscall === "listen" || !isAbout) return error;
  return new Error(`Vantre can't start with its data folder ${dataDir}: ${message}`);
}

try {
  const options = readOptions(process.argv.slice(2));
  main(options).catch((error) => fail(nameFolder(error, options.dataDir)));
} catch (error) {
  console.error(USAGE);
  fail(error as Error);
}
