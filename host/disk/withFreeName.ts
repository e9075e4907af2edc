import { join, parse } from "node:path";

/**
 * Calls `make` to create a file or folder with this name. If the name is in use, `make` gets another name, for example
 * "plan (2).pdf". Returns the new path.
 */
export async function withFreeName(
  folder: string,
  taken: string,
  make: (path: string) => Promise<void>,
): Promise<string> {
  const { name, ext } = parse(taken);
  for (let count = 1; ; count++)
    try {
      const path = join(folder, count === 1 ? taken : `${name} (${count})${ext}`);
      await make(path);
      return path;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
    }
}
