import { opendir } from "node:fs/promises";

/** Throws the system's own error if the path isn't a folder or can't be read. */
export async function assertFolder(path: string): Promise<void> {
  await (await opendir(path)).close();
}
