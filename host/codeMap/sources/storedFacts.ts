/**
 * Stores what the source files define, import and use. Threads read the source files in batches, and write one file for
 * each batch. `linkSources` then combines them in facts.json. If only a few facts have changed, they go into
 * amended.json instead, which is quicker to write.
 *
 * The host's own thread never reads these facts, since so much data would block it.
 */

import { randomUUID } from "node:crypto";
import { readdir, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import { replaceFile } from "../../storage/replaceFile";
import { readStored, toStored } from "../storedFile";
import type { Facts, FileFacts } from "./facts";

const MOST_AMENDED = 100;

export interface LinkedFacts {
  facts: Facts;
  /** a digest of the project's files and packages; when it changes, imports may lead elsewhere */
  layout: string;
}

type Entries = [string, FileFacts][];

const linkedPath = (store: string) => join(store, "facts.json");
const amendedPath = (store: string) => join(store, "amended.json");
const batchPaths = async (store: string) =>
  (await readdir(store))
    .filter((name) => /^batch-.*\.json$/.test(name))
    .sort()
    .map((name) => join(store, name));

interface Loaded {
  stamp: string;
  /** the content of facts.json, and the id by which amended.json refers to it */
  base: { id?: string; facts: Facts };
  linked: LinkedFacts;
}

let last: Loaded | undefined;

async function stampOf(store: string): Promise<string> {
  const found = await Promise.all(
    [linkedPath(store), amendedPath(store)].map((path) => stat(path).catch(() => null)),
  );
  return [store, ...found.map((file) => `${file?.ino} ${file?.mtimeMs} ${file?.size}`)].join();
}

const entriesIn = (stored: unknown): Entries =>
  (Array.isArray(stored) ? stored.filter(Array.isArray) : []) as Entries;

async function load(store: string): Promise<Loaded> {
  const stamp = await stampOf(store);
  if (last?.stamp === stamp) return last;
  const stored = await readStored<{ id: string; entries: Entries; layout: string }>(linkedPath(store));
  const amended = await readStored<{ id: string; entries: Entries }>(amendedPath(store));
  const base = { id: stored?.id, facts: new Map(entriesIn(stored?.entries)) };
  const facts = new Map([...base.facts, ...(amended?.id === base.id ? entriesIn(amended?.entries) : [])]);
  last = { stamp, base, linked: { facts, layout: stored?.layout ?? "" } };
  return last;
}

/**
 * Reads the facts that `linkSources` stored last. Until they change, this returns the same objects, so callers can use
 * them as keys of a cache.
 */
export const readLinkedFacts = async (store: string): Promise<LinkedFacts> => (await load(store)).linked;

/** Reads all facts, including those that `linkSources` hasn't combined yet. */
export async function readAllFacts(store: string): Promise<LinkedFacts> {
  const { facts: linked, layout } = await readLinkedFacts(store);
  const facts = new Map(linked);
  for (const path of await batchPaths(store))
    for (const [file, read] of entriesIn(await readStored(path))) facts.set(file, read);
  return { facts, layout };
}

export const saveBatch = (store: string, entries: Entries): Promise<void> =>
  replaceFile(join(store, `batch-${Date.now()}-${randomUUID()}.json`), toStored(entries));

export async function saveLinkedFacts(store: string, linked: LinkedFacts): Promise<void> {
  const { facts, layout } = linked;
  let { base, linked: before } = await load(store);
  const amended = [...facts].filter(([path, file]) => file !== base.facts.get(path));
  if (layout === before.layout && amended.length <= MOST_AMENDED)
    await replaceFile(amendedPath(store), toStored({ id: base.id, entries: amended }));
  else {
    base = { id: randomUUID(), facts };
    await replaceFile(linkedPath(store), toStored({ id: base.id, entries: [...facts], layout }));
  }
  last = { stamp: await stampOf(store), base, linked };
  await Promise.all((await batchPaths(store)).map((path) => rm(path, { force: true })));
}
