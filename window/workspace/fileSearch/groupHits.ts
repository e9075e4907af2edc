import type { SearchHit } from "../../../contract";
import { withSlashes } from "../../core";
import { toRelativePath } from "../../files";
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

/**
 * The file whose path is the term comes first, then those whose name is the term, then those whose name starts with it.
 * For a term with folders, the name includes as many folders.
 */
function rankOf(path: string, term: string): number {
  const name = path.split("/").slice(-term.split("/").length).join("/");
  if (name === term || name.replace(/\.[^./]+$/, "") === term) return name === path ? 0 : 1;
  return name.startsWith(term) ? 2 : 3;
}

/** Groups the matches by file. The best matching names come first, the others in alphabetical order. */
export function groupHits(
  projectPath: string,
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
  const wanted = withSlashes(term.trim().toLowerCase());
  const { compare } = new Intl.Collator(undefined, { numeric: true });
  return [...groups.values()]
    .map((group) => {
      group.lines.sort((a, b) => a.line - b.line || a.startPos - b.startPos);
      const path = toRelativePath(group.filePath, projectPath, "/").toLowerCase();
      return { group, name: path.slice(path.lastIndexOf("/") + 1), rank: rankOf(path, wanted) };
    })
    .sort((a, b) => a.rank - b.rank || compare(a.name, b.name))
    .map(({ group }) => group);
}
