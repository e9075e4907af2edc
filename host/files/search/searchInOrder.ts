import { OUT_OF_TIME_LINE, type SearchHit } from "../../../contract";
import { ripgrep } from "./ripgrep";

/** Calls `add` with each hit. Returns the unfinished end of the output, or null once `add` has returned false. */
type ReadHits = (output: string, add: (hit: SearchHit) => boolean) => string | null;

/**
 * Finds the first `most` hits by path, and one more hit if there are others. A search in any order is faster, so a
 * sorted one only follows if there are too many hits.
 */
export async function searchInOrder(
  root: string,
  args: string[],
  most: number,
  read: ReadHits,
  longestMs?: number,
): Promise<SearchHit[]> {
  let isThrough = true;
  const search = async (order: string[]) => {
    let hits: SearchHit[] = [];
    const begin = () => {
      hits = [];
      return (output: string) => read(output, (hit) => hits.push(hit) <= most);
    };
    isThrough = await ripgrep(root, [...order, ...args], begin, longestMs);
    return hits;
  };
  const all = await search([]);
  const hits = all.length > most ? await search(["--sort=path"]) : all;
  hits.sort((a, b) => (a.file < b.file ? -1 : a.file > b.file ? 1 : a.line - b.line));
  return isThrough ? hits : [...hits, { file: root, line: OUT_OF_TIME_LINE, content: "" }];
}
