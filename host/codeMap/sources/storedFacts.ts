import { randomUUID } from "node:crypto";
import { readdir, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import { replaceFile } from "../../storage/replaceFile";
import { readStored, toStored } from "../storedFile";
import type { Facts, FileFacts } from "./facts";

// The facts of a project are too many for the host's loop, so the threads hand them on through the disk:
// each batch that was read is a file, until linking puts them all into one.

export interface LinkedFacts {
  facts: Facts;
  /** stands for the files and packages among which the imports' targets were looked for */
  layout: string;
}

type Entries = [string, FileFacts][];

const linkedPath = (store: string) => join(store, "facts.json");
const batchPaths = async (store: string) =>
  (await readdir(store))
    .filter((name) => /^batch-.*\.json$/.test(name))
    .sort()
    .map((name) => join(store, name));

let last: { stamp: string; linked: LinkedFacts } | undefined;

async function stampOf(store: string): Promise<string> {
  const found = await stat(linkedPath(store)).catch(() => null);
  return `${store} ${found?.ino} ${found?.mtimeMs} ${found?.size}`;
}

/** The same record for as long as the file is the same. */
export async function readLinkedFacts(store: string): Promise<LinkedFacts> {
  const stamp = await stampOf(store);
  if (last?.stamp === stamp) return last.linked;
  const stored = await readStored<{ entries: Entries; layout: string }>(linkedPath(store));
  last = { stamp, linked: { facts: new Map(stored?.entries), layout: stored?.layout ?? "" } };
  return last.linked;
}

/** With the batches that aren't linked yet. */
export async function readAllFacts(store: string): Promise<LinkedFacts> {
  const { facts: linked, layout } = await readLinkedFacts(store);
  const facts = new Map(linked);
  for (const path of await batchPaths(store))
    for (const [file, read] of (await readStored<Entries>(path)) ?? []) facts.set(file, read);
  return { facts, layout };
}

export const saveBatch = (store: string, entries: Entries): Promise<void> =>
  replaceFile(join(store, `batch-${Date.now()}-${randomUUID()}.json`), toStored(entries));

export async function saveLinkedFacts(store: string, linked: LinkedFacts): Promise<void> {
  await replaceFile(linkedPath(store), toStored({ entries: [...linked.facts], layout: linked.layout }));
  last = { stamp: await stampOf(store), linked };
  await Promise.all((await batchPaths(store)).map((path) => rm(path, { force: true })));
}
