import { digestOf } from "../digestOf";
import type { Facts } from "../sources/facts";
import { languageOf } from "../sources/languages/allLanguages";
import type { Language, SourceFiles } from "../sources/languages/language";
import { readAllFacts, saveLinkedFacts } from "../sources/storedFacts";
import { type Link, linkFinder, reachedBy } from "./findLinks";
import { EDGE_KINDS, type FileGraph } from "./mapData";
import { sourceFilesOf } from "./sourceFiles";

/**
 * The graph that was made last. For files that no change has affected since, the next graph takes the edges from here.
 */
let last: { store: string; layout: string; facts: Facts; edges: number[][] } | undefined;

/**
 * Makes the graph of which source files use each other. For this, it reads the stored facts about each file, such as
 * its imports and definitions. Deletes the facts of files that no longer exist.
 */
export async function linkSources(root: string, store: string, present: string[]): Promise<FileGraph> {
  const stored = await readAllFacts(store);
  const facts: Facts = new Map();
  for (const path of present) {
    const file = stored.facts.get(path);
    if (file) facts.set(path, file);
  }
  const project = sourceFilesOf(root, facts);
  // This changes when files are added, removed or renamed. Any import may then lead to another file.
  const layout = digestOf([...facts].map(([path, file]) => `${path} ${file.package}`).join("\n"));
  findTargets(facts, project, layout !== stored.layout);
  await saveLinkedFacts(store, { facts, layout });

  const files = [...facts.keys()];
  const places = new Map(files.map((path, place) => [path, place]));
  const known = last?.store === store && last.layout === layout ? last : undefined;
  const changed = files.filter((path) => facts.get(path) !== known?.facts.get(path));
  const reached = known && reachedBy(changed, facts, project);
  const linksOf = linkFinder(facts, project);
  const edges = [...facts].map(([path, file], place) =>
    known && !reached?.has(path) ? known.edges[place] : edgesOf(place, linksOf(path, file), places),
  );
  last = { store, layout, facts, edges };

  const all = new Int32Array(edges.reduce((sum, { length }) => sum + length, 0));
  let at = 0;
  for (const ofFile of edges) {
    all.set(ofFile, at);
    at += ofFile.length;
  }
  return { files, edges: all };
}

function edgesOf(source: number, links: Link[], places: Map<string, number>): number[] {
  const edges: number[] = [];
  const weightAt = new Map<number, number>();
  for (const link of links) {
    const target = places.get(link.target);
    if (target === undefined || target === source) continue;
    const kind = EDGE_KINDS.indexOf(link.kind);
    const key = target * EDGE_KINDS.length + kind;
    const at = weightAt.get(key) ?? edges.push(source, target, kind, 0) - 1;
    weightAt.set(key, at);
    edges[at]++;
  }
  return edges;
}

/**
 * Finds the files to which each import leads. Imports whose files are known from an earlier time are left out, unless
 * `anew` is true.
 */
function findTargets(facts: Facts, project: SourceFiles, anew: boolean): void {
  const finders = new Map<string, ReturnType<Language["createFinder"]>>();
  for (const [path, { imports }] of facts) {
    const language = languageOf(path);
    for (const imported of imports) {
      if (!language || (imported.targets && !anew)) continue;
      const find = finders.get(language.family) ?? language.createFinder(project);
      finders.set(language.family, find);
      imported.targets = find(imported, path);
    }
  }
}
