/*
 * Answers questions about functions and other definitions from the stored facts of a code map,
 * without parsing source files again. `describeCalls` finds the definition around each given line,
 * then filters the project's links for its callers and the calls it makes. `findDefinitions`
 * searches the same facts by name.
 */
import { lstatSync } from "node:fs";
import { join } from "node:path";
import type { Definition, Facts } from "../sources/facts";
import { isAsRead } from "../sources/findSources";
import { readLinkedFacts } from "../sources/storedFacts";
import { type Link, linkFinder } from "./findLinks";
import { sourceFilesOf } from "./sourceFiles";

const MOST_DEFINITIONS = 10;
const MOST_CALLS = 5;

/**
 * Finding the links takes a pass over all files, so they are kept for as long as the same facts
 * object is in use.
 */
const callsOf = new WeakMap<Facts, Link[]>();

function findCalls(root: string, facts: Facts): Link[] {
  const linksOf = linkFinder(facts, sourceFilesOf(root, facts));
  return [...facts].flatMap(([source, file]) => linksOf(source, file).filter(({ definition }) => definition));
}

/**
 * Each of `lines` is a line in a source file. For the function or other definition at that line, this lists what calls
 * it and what it calls. Returns "" if the code map contains none of these calls.
 */
export async function describeCalls(root: string, store: string, lines: [path: string, line: number][]) {
  const { facts } = await readLinkedFacts(store);
  const calls = callsOf.get(facts) ?? findCalls(root, facts);
  callsOf.set(facts, calls);
  // If a file was changed or deleted since it was read, its line numbers may be wrong, so its
  // calls are left out.
  const isCurrent = (path: string) => {
    const file = facts.get(path);
    return file !== undefined && isAsRead(file, lstatSync(join(root, path), { throwIfNoEntry: false }));
  };
  const holderOf = (path: string, at = 0) =>
    facts
      .get(path)
      ?.definitions.filter(({ name, line, endLine }) => name !== "default" && line <= at && at <= endLine)
      .sort((a, b) => a.endLine - a.line - (b.endLine - b.line))[0];
  // Compares line ranges, not objects or names.
  const isSame = (a: Definition | undefined, b: Definition) => a?.line === b.line && a.endLine === b.endLine;
  const listOf = (title: string, links: Link[], word: (link: Link) => string) => {
    // Repeated entries are merged before counting, so seven different callers give five and "and 2
    // more".
    const all = [...new Set(links.map(word))];
    const more = all.length > MOST_CALLS ? `, and ${all.length - MOST_CALLS} more` : "";
    return all.length ? `\n  ${title}: ${all.slice(0, MOST_CALLS).join(", ")}${more}` : "";
  };

  const seen = new Set<Definition>();
  const blocks: string[] = [];
  for (const [path, line] of lines) {
    const holder = holderOf(path, line);
    // Several lines inside one definition give a single block.
    if (!holder || seen.has(holder) || !isCurrent(path)) continue;
    seen.add(holder);
    const text =
      listOf(
        "called by",
        calls.filter(
          (call) => call.target === path && isSame(call.definition, holder) && isCurrent(call.source),
        ),
        ({ source, line }) => `${holderOf(source, line)?.name ?? "top level"} (${source}:${line})`,
      ) +
      listOf(
        "calls",
        calls.filter(
          (call) => call.source === path && holderOf(path, call.line) === holder && isCurrent(call.target),
        ),
        ({ target, definition }) => `${definition?.name} (${target}:${definition?.line})`,
      );
    // Definitions without calls don't count towards the limit.
    if (text) blocks.push(`${holder.name} (${path}:${holder.line})${text}`);
    if (blocks.length === MOST_DEFINITIONS) break;
  }
  return blocks.join("\n");
}

/** Finds definitions whose name contains the text, which must be in lower case. Exact matches come first. */
export async function findDefinitions(store: string, text: string, most: number) {
  const { facts } = await readLinkedFacts(store);
  const isExact = ({ name }: { name: string }) => Number(name.toLowerCase() === text);
  // Neighbours with the same name are listed once, at the first one's line. Sorting comes before
  // the cut, so that an exact match found late isn't lost.
  return [...facts]
    .flatMap(([path, { definitions }]) =>
      definitions
        .filter(({ name }, at) => name.toLowerCase().includes(text) && name !== definitions[at - 1]?.name)
        .map(({ name, line }) => ({ path, name, line })),
    )
    .sort((a, b) => isExact(b) - isExact(a))
    .slice(0, most);
}
