import { closeSync, openSync, readFileSync, readSync } from "node:fs";
import { statsOf } from "../../disk/statsOf";
import { decodeText, isBinary } from "../../disk/textEncoding";
import { countTokens } from "./countTokens";

/** In bytes. The tokens of larger files are estimated from their size. */
const LARGEST_COUNTED = 2 * 1024 * 1024;
const BYTES_PER_TOKEN = 4;

/** How many tokens a file would add to a prompt. The result is 0 if it isn't a text file or can't be read. */
export function countFileTokens(path: string): number {
  try {
    const stats = statsOf(path);
    if (!stats?.isFile()) return 0;
    const { size } = stats;
    if (size > LARGEST_COUNTED) return beginsAsText(path) ? Math.round(size / BYTES_PER_TOKEN) : 0;
    const bytes = readFileSync(path);
    return isBinary(bytes) ? 0 : countTokens(decodeText(bytes));
  } catch {
    return 0;
  }
}

function beginsAsText(path: string): boolean {
  const file = openSync(path, "r");
  try {
    const start = Buffer.alloc(8000);
    return !isBinary(start.subarray(0, readSync(file, start)));
  } finally {
    closeSync(file);
  }
}
