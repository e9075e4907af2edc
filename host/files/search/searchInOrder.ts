import { OUT_OF_TIME_LINE, type SearchHit } from "../../../contract";
import { ripgrep } from "./ripgrep";

/** Calls `add` with each hit. Returns the unfinished end of the output, or null once `add` has returned false. */
type ReadHits = (output: string, add: (hit: SearchHit) => boolean) => string | null;

/**
 * Finds the first `most` hits in the order of their paths. If there are others, the list has one hit more, by which the
 * window notices it. The first search runs in any order, which is faster. If it finds too many hits, a second one
 * searches in the order of the paths.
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
