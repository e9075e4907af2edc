import { OUT_OF_TIME_LINE, type SearchHit } from "../../../contract";
import { ripgrep } from "./ripgrep";

/**
 * `output` is a piece of ripgrep's output. Calls `add` with each hit in it. Returns the last line if that is
 * incomplete, so that it can be put before the next piece. Returns null if `add` has returned false, which ends the
 * search.
 */
type ReadHits = (output: string, add: (hit: SearchHit) => boolean) => string | null;

export const byPlace = (a: SearchHit, b: SearchHit): number =>
  a.file < b.file ? -1 : a.file > b.file ? 1 : a.line - b.line;

/**
 * Returns hits, sorted by path. If there are more than `most`, it returns one more than `most`, so that the
 * caller can tell.
 *
 * Ripgrep is faster if it needn't sort. So it only sorts in a second search, if the first one has found too many hits.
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
  hits.sort(byPlace);
  return isThrough ? hits : [...hits, { file: root, line: OUT_OF_TIME_LINE, content: "" }];
}
