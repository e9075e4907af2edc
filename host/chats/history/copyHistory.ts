import { createWriteStream } from "node:fs";
import { open } from "node:fs/promises";
import { pipeline } from "node:stream/promises";

/** Copies a history line by line. Long tool results are named by their path, which has to change too. */
export async function copyHistory(
  from: string,
  to: string,
  oldFolder: string,
  newFolder: string,
): Promise<void> {
  const file = await open(from);
  await pipeline(async function* () {
    for await (const line of file.readLines()) yield `${line.replaceAll(oldFolder, newFolder)}\n`;
  }, createWriteStream(to));
}
