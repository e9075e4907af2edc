import { opendir } from "node:fs/promises";

/** Fails in the system's own words when a path is no folder, or can't be read. */
export async function assertFolder(path: string): Promise<void> {
  await (await opendir(path)).close();
}
