import type { SearchHit } from "../../../contract";
import { pathBaseName } from "../../files";
import { type SearchOptions, searchPattern } from "./searchPattern";

/** One match of the search term in a line. */
export interface SearchOccurrence {
  /** from 1 */
  line: number;
  content: string;
  /** the match's position in the line; -1 if only the host's search found it */
  startPos: number;
  length: number;
}

export interface SearchResultGroup {
  filePath: string;
  /** the file's name or path contains the term */
  isNameMatch: boolean;
  lines: SearchOccurrence[];
  /** the number of matches in the lines and the name */
  count: number;
}

function occurrencesIn({ line, content }: SearchHit, pattern: RegExp, term: string): SearchOccurrence[] {
  const found = [...content.matchAll(pattern)].map((match) => ({
    line,
    content,
    startPos: match.index,
    length: match[0].length || term.length,
  }));
  if (found.length > 0) return found;
  const startPos = content.toLowerCase().indexOf(term.toLowerCase());
  return [{ line, content, startPos, length: term.length }];
}

/** Files whose name is the term come first, then those whose name starts with it. */
function rankOf(name: string, term: string): number {
  if (name === term || name.replace(/\.[^.]+$/, "") === term) return 0;
  return name.startsWith(term) ? 1 : 2;
}

/** Groups the matches by file. The best matching names come first, the others in alphabetical order. */
export function groupHits(
  hits: readonly SearchHit[],
  term: string,
  options: SearchOptions,
): SearchResultGroup[] {
  const pattern = searchPattern(term, options);
  if (!pattern) return [];
  const groups = new Map<string, SearchResultGroup>();
  for (const hit of hits) {
    const group = groups.get(hit.file) ?? { filePath: hit.file, isNameMatch: false, lines: [], count: 0 };
    groups.set(hit.file, group);
    const occurrences = occurrencesIn(hit, pattern, term);
    group.count += occurrences.length;
    if (hit.line === 0) group.isNameMatch = true;
    else group.lines.push(...occurrences);
  }
  const names = new Map([...groups.keys()].map((path) => [path, pathBaseName(path).toLowerCase()]));
  const wanted = term.trim().toLowerCase();
  const { compare } = new Intl.Collator(undefined, { numeric: true });
  return [...groups.values()]
    .map((group) => ({
      ...group,
      lines: group.lines.sort((a, b) => a.line - b.line || a.startPos - b.startPos),
    }))
    .sort((a, b) => {
      const [first, second] = [a, b].map(({ filePath }) => names.get(filePath) ?? "");
      return rankOf(first, wanted) - rankOf(second, wanted) || compare(first, second);
    });
}
