import { readFileSync } from "node:fs";
import { statsOf } from "../../disk/statsOf";
import { decodeText } from "../../disk/textEncoding";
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
    if (size > LARGEST_COUNTED) return Math.round(size / BYTES_PER_TOKEN);
    const bytes = readFileSync(path);
    return bytes.includes(0) ? 0 : countTokens(decodeText(bytes));
  } catch {
    return 0;
  }
}
