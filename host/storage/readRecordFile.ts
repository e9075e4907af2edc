import { readFile, rename } from "node:fs/promises";

/**
 * Reads a file that holds one JSON record; a missing file is an empty record. A damaged file is moved
 * aside, so that nothing overwrites what may still be rescued from it.
 */
export async function readRecordFile(
  path: string,
  reportDamage: (what: string) => void,
): Promise<Record<string, unknown>> {
  try {
    const record: unknown = JSON.parse(await readFile(path, "utf8"));
    if (record !== null && typeof record === "object" && !Array.isArray(record))
      return record as Record<string, unknown>;
    throw new Error("it holds no record");
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    if (code === "ENOENT") return {};
    const aside = `${path}.damaged-${new Date().toISOString().replaceAll(":", "-")}`;
    await rename(path, aside);
    reportDamage(`${path} couldn't be read (${message}). It was moved to ${aside}.`);
    return {};
  }
}
