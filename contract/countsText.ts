/**
 * The token counts of files, as one text to send. The socket's usual format remembers the field names of every record,
 * and a project has too many paths for that.
 */
const SEPARATOR = "\0";

export const writeCounts = (counts: Iterable<[path: string, count: number]>): Uint8Array<ArrayBuffer> =>
  new TextEncoder().encode(Array.from(counts, ([path, count]) => path + SEPARATOR + count).join(SEPARATOR));

export function readCounts(bytes: Uint8Array): Record<string, number> {
  const parts =
    bytes.length === 0 ? [] : new TextDecoder("utf-8", { ignoreBOM: true }).decode(bytes).split(SEPARATOR);
  const counts: Record<string, number> = {};
  for (let at = 0; at < parts.length; at += 2) counts[parts[at]] = Number(parts[at + 1]);
  return counts;
}
