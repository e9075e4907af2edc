import { constants, lstatSync, readdirSync } from "node:fs";
import { copyFile, writeFile } from "node:fs/promises";
import { basename, dirname, join, parse } from "node:path";
import type { ProjectInstructions, ShelfEntry, StudioContextListing } from "../../contract";
import { createPause } from "../async/createPause";
import { ignoreMissing } from "../chats/ignoreMissing";
import { makeFolder } from "../chats/makeFolder";
import { staysInside } from "../disk/followLinks";
import { readBytes } from "../disk/readFile";
import { replaceFile } from "../storage/replaceFile";
import type { Seal } from "../storage/seals";

const MOST_IN_GROUP = 24;
/** How the text and the pages of an attached document are called after it. */
const TAKEN_OUT = /(?<=\.(pdf|docx?|xlsx?|pptx?))(\.txt|-page-\d+\.png)$/i;
/** Stands before the name that an attachment had. */
const MEDIA_PREFIX = /^[\da-f]{8}-[\da-f]{4}-(?=.)/;

/**
 * What a project's folder holds for its user. It's read before every turn in the studio, so it opens no
 * history, and it asks the disk directly between pauses: thousands of promises cost more than the answers.
 */
export async function listContext(project: string, chatsFolder: string): Promise<StudioContextListing> {
  const pause = createPause();
  const visibleIn = (folder: string) => {
    try {
      // A link may lead anywhere.
      if (!lstatSync(folder, { throwIfNoEntry: false })?.isDirectory() && folder !== project) return [];
      return readdirSync(folder, { withFileTypes: true }).filter(({ name }) => !name.startsWith("."));
    } catch {
      return [];
    }
  };
  async function collect(folder: string, into: ShelfEntry[], isDeep = false): Promise<ShelfEntry[]> {
    for (const entry of visibleIn(folder)) {
      const path = join(folder, entry.name);
      if (isDeep && entry.isDirectory()) await collect(path, into, true);
      const facts = entry.isFile() && lstatSync(path, { throwIfNoEntry: false });
      if (facts) into.push({ name: entry.name, path, updatedAt: Math.floor(facts.mtimeMs) });
      await pause();
    }
    return into;
  }

  const documents = await collect(project, []);
  const artifacts = join(project, ".vantre", "artifacts");
  const madeHere = (await staysInside(artifacts, project)) ? await collect(artifacts, [], true) : [];
  const attached: ShelfEntry[] = [];
  for (const chat of visibleIn(chatsFolder))
    if (chat.isDirectory() && chat.name.startsWith("chat-")) {
      await collect(join(chatsFolder, chat.name, "media"), attached);
      await pause();
    }
  const fromChats = attached.filter(({ name }) => !TAKEN_OUT.test(name));
  for (const entry of fromChats) entry.name = entry.name.replace(MEDIA_PREFIX, "");

  const newest = (entries: ShelfEntry[]) =>
    entries.sort((a, b) => b.updatedAt - a.updatedAt).slice(0, MOST_IN_GROUP);
  const totals = { documents: documents.length, fromChats: fromChats.length, madeHere: madeHere.length };
  return {
    documents: newest(documents),
    fromChats: newest(fromChats),
    madeHere: newest(madeHere),
    totals,
    truncated: Object.values(totals).some((total) => total > MOST_IN_GROUP),
  };
}

/** Copies a file to the top of the folder. */
export async function attachDocument(project: string, file: string): Promise<void> {
  if (dirname(file) === project) return;
  await withFreeName(project, basename(file), (path) => copyFile(file, path, constants.COPYFILE_EXCL));
}

export const addDocument = (project: string, name: string, content: Uint8Array): Promise<string> =>
  withFreeName(project, basename(name), (path) => writeFile(path, content, { flag: "wx" }));

/** Makes an entry that must not exist yet, as "name (2).ext" where the name is taken. Answers its path. */
export async function withFreeName(
  folder: string,
  taken: string,
  make: (path: string) => Promise<void>,
): Promise<string> {
  const { name, ext } = parse(taken);
  for (let count = 1; ; count++)
    try {
      const path = join(folder, count === 1 ? taken : `${name} (${count})${ext}`);
      await make(path);
      return path;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
    }
}

async function readInside(project: string, name: string): Promise<string> {
  const file = join(project, ".vantre", name);
  if (!(await staysInside(file, project))) throw new Error(`${file} leads out of the project.`);
  return (await readBytes(file).catch(ignoreMissing))?.toString() ?? "";
}

const INSTRUCTIONS = "instructions.md";
const SEAL = "instructions.seal";

export async function readInstructions(project: string, seal: Seal): Promise<ProjectInstructions> {
  const text = await readInside(project, INSTRUCTIONS);
  const isSealed = async () => seal.fits(await readInside(project, SEAL), INSTRUCTIONS, text);
  return { text, isOwn: !text.trim() || (await isSealed().catch(() => false)) };
}

export async function writeInstructions(project: string, text: string, seal: Seal): Promise<void> {
  // What can't be read was shown as an empty field, and isn't replaced by what was typed there.
  for (const name of [INSTRUCTIONS, SEAL]) await readInside(project, name);
  const folder = join(project, ".vantre");
  await makeFolder(folder);
  await replaceFile(join(folder, INSTRUCTIONS), text);
  await replaceFile(join(folder, SEAL), seal.make(INSTRUCTIONS, text));
}
