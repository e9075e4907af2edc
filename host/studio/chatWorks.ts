import { isUtf8 } from "node:buffer";
import { constants, type Dirent } from "node:fs";
import { copyFile, cp, lstat, mkdir, readdir, readFile, rm, stat, utimes, writeFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import type { ChatMessage } from "../../contract";
import type { MadeDocuments } from "../agent/changes/madeDocuments";
import { makeFolder } from "../chats/makeFolder";
import type { OpenChats } from "../chats/openChats";
import { isOpenElsewhere, MADE_HERE } from "../disk/documents";
import { staysInside } from "../disk/followLinks";
import { EARLIER_VERSIONS, placeOfVersion, versionsOf } from "../disk/keepVersion";
import { withFreeName } from "../disk/withFreeName";
import { runRipgrep } from "../files/search/runRipgrep";
import type { Project } from "../storage/knownProjects";

interface Services {
  chats: OpenChats;
  madeDocuments: Pick<MadeDocuments, "makersOf">;
}

interface Move {
  from: Project;
  to: Project;
  /** the ids of the chat, and of the chats of the agents that it has started */
  chatIds: string[];
}

/**
 * When a chat is moved to another project, the files and folders that it has made move too. First they are copied. If
 * the chat could be moved, `finish` is called, and otherwise `undo`.
 */
export interface MovingWorks {
  /** Replaces the old paths of these files by the new ones, in the JSON text of a chat. */
  rename(text: string): string;
  /**
   * Deletes the files in the old project, except those that another chat there has made too, or mentions. Returns the
   * paths of the deleted ones.
   */
  finish(): Promise<{ oldPath: string; newPath: string }[]>;
  undo(): Promise<void>;
}

interface Work {
  old: string;
  new: string;
  /**
   * "/" for a folder. To find a folder in a chat's text, its name is searched for with the slash, since the name alone
   * can be a common word.
   */
  ending: "" | "/";
  /** If this is an earlier version, the document of which it is one. They stay together. */
  document?: string;
}

const endingOf = (entry: Dirent) => (entry.isDirectory() ? "/" : "");

/** The document is open in an office program, which would write it to its old place again. */
export class OpenElsewhere extends Error {
  constructor(readonly document: string) {
    super(`${document} is open in another program.`);
  }
}

/**
 * Finds the files that these chats have made, and copies them to another project, with the user's earlier versions of
 * them. The makers of old documents and of scripts aren't known, and a copied chat goes on with the documents of the
 * first one. So a file is also copied if the model has mentioned its name in one of the chats.
 */
export async function copyWorks(
  { chats, madeDocuments }: Services,
  { from, to, chatIds }: Move,
  isLoose: boolean,
): Promise<MovingWorks> {
  const words = (
    await Promise.all(chatIds.map(async (id) => wordsOf((await chats.history(from, id)).messages)))
  ).join("\n");
  // ".temp" holds the scripts that made the documents. The agent uses them again for the next version.
  const places = [MADE_HERE, join(MADE_HERE, ".temp")];
  const works: Work[] = [];
  const isMoving = (chatId: string) => chatIds.includes(chatId);
  async function isOfChats(entry: Dirent, path: string): Promise<boolean> {
    if (entry.name.startsWith(".") || entry.name === EARLIER_VERSIONS) return false;
    if (!entry.isFile() && !entry.isDirectory()) return false;
    return isNamed(entry, words) || [...(await madeDocuments.makersOf(path))].some(isMoving);
  }
  async function copyVersions(old: string, copy: string): Promise<void> {
    for (const version of await versionsOf(old)) {
      const place = placeOfVersion(version, old, copy);
      await mkdir(dirname(place), { recursive: true });
      const path = await withFreeName(dirname(place), basename(place), (free) => copyFileNew(version, free));
      works.push({ old: version, new: path, ending: "", document: old });
    }
  }
  const undo = async () => {
    for (const work of works) await rm(work.new, { recursive: true, force: true });
  };
  try {
    // Chats that belong to no project share a folder, in which the user keeps no documents of their own. So the files
    // directly in this folder were made by chats too.
    for (const place of isLoose ? [...places, ""] : places) {
      const [source, target] = [join(from.folder, place), join(to.folder, place)];
      if (!(await staysInside(source, from.folder)) || !(await staysInside(target, to.folder))) continue;
      for (const entry of await readdir(source, { withFileTypes: true }).catch(() => [])) {
        const old = join(source, entry.name);
        if (!(await isOfChats(entry, old))) continue;
        if (await isOpenElsewhere(old)) throw new OpenElsewhere(entry.name);
        await makeFolder(target);
        const copy = await withFreeName(target, entry.name, (path) => copyNew(entry, old, path));
        works.push({ old, new: copy, ending: endingOf(entry) });
        await copyVersions(old, copy);
      }
    }
    const [oldFolder, newFolder] = [from, to].map(({ folder }) => join(folder, MADE_HERE));
    const moves: Work[] = [...works, { old: oldFolder, new: newFolder, ending: "/" }];
    for (const work of works)
      if (!work.ending && dirname(work.new) === join(newFolder, ".temp")) await renameIn(work.new, moves);
  } catch (error) {
    await undo();
    throw error;
  }
  return {
    rename: (text) => works.reduce(renameWork, text),
    undo,
    finish: async () => {
      const moved: { oldPath: string; newPath: string }[] = [];
      for (const { old, new: newPath, document = old } of works) {
        const isOnlyTheirs = [...(await madeDocuments.makersOf(document))].every(isMoving);
        if (!isOnlyTheirs || (await isNamedElsewhere(chats.projectFolder(from), basename(document))))
          continue;
        if (!(await copyNewer(old, newPath))) continue;
        await rm(old, { recursive: true, force: true });
        moved.push({ oldPath: old, newPath });
      }
      return moved;
    },
  };
}

/**
 * Returns what the model has written in a chat. The results of tools are left out, since they can contain the name of
 * any file.
 */
function wordsOf(messages: ChatMessage[]): string {
  const words = messages.flatMap(({ isUser, messageData }) =>
    isUser || !("responseContent" in messageData)
      ? []
      : messageData.responseContent.map((item) =>
          JSON.stringify(item.type === "tool_event" ? item.content.payload?.args : item.content),
        ),
  );
  return decodeAddresses(words.join("\n"));
}

/** Decodes links, which have "%20" for a space. */
const decodeAddresses = (text: string): string =>
  text.replace(/(?:%[\da-f]{2})+/gi, (signs) => {
    try {
      return decodeURIComponent(signs);
    } catch {
      return signs;
    }
  });

function isNamed(entry: Dirent, words: string): boolean {
  const named = entry.name + endingOf(entry);
  for (let at = words.indexOf(named); at >= 0; at = words.indexOf(named, at + 1))
    if (!/[\p{L}\p{N}._-]/u.test(words[at - 1] ?? "")) return true;
  return false;
}

/**
 * Copies a file or folder. The copy keeps the time of the last change. Otherwise, the model would be told that the
 * document has changed since its last answer.
 */
async function copyNew(entry: Dirent, from: string, to: string): Promise<void> {
  if (entry.isDirectory()) {
    await mkdir(to);
    return cp(from, to, { recursive: true, preserveTimestamps: true });
  }
  return copyFileNew(from, to);
}

async function copyFileNew(from: string, to: string): Promise<void> {
  await copyFile(from, to, constants.COPYFILE_EXCL);
  // As dates, the times would be rounded to milliseconds, and some would then be later.
  const { atimeMs, mtimeMs } = await stat(from);
  await utimes(to, atimeMs / 1000, mtimeMs / 1000);
}

/**
 * Copies what was changed since the first copy was made, since the user may have gone on writing in an open document.
 * Returns whether the copy now has everything.
 */
function copyNewer(from: string, to: string): Promise<boolean> {
  const filter = async (source: string, copy: string) => {
    const [now, before] = await Promise.all([lstat(source), lstat(copy).catch(() => undefined)]);
    // The copies in a folder have times without fractions of a millisecond.
    return now.isDirectory() || !before || now.mtimeMs > before.mtimeMs + 1;
  };
  return cp(from, to, { recursive: true, preserveTimestamps: true, filter }).then(
    () => true,
    () => false,
  );
}

/**
 * Puts the new paths into a script. Otherwise, it would write the next version of its document over another one, which
 * has the old name.
 */
async function renameIn(script: string, works: Work[]): Promise<void> {
  const content = await readFile(script);
  if (!isUtf8(content)) return;
  const text = content.toString();
  const renamed = works.reduce(renameWork, text);
  // Other files are left as they are. They can be read-only, such as a copy of an attached table.
  if (renamed !== text) await writeFile(script, renamed);
}

const inJson = (path: string): string => JSON.stringify(path).slice(1, -1);

function renameWork(text: string, work: Work): string {
  let renamed = text;
  for (const write of [String, inJson]) renamed = renamed.replaceAll(write(work.old), () => write(work.new));
  const [oldName, newName] = [work.old, work.new].map((path) => basename(path) + work.ending);
  if (oldName !== newName)
    for (const write of [inJson, encodeURI])
      renamed = renamed.replaceAll(write(oldName), () => write(newName));
  return renamed;
}

async function isNamedElsewhere(chatsFolder: string, name: string): Promise<boolean> {
  // The moved chat's old folder has another name by now, and is still being deleted. A search in it could fail.
  const histories = ["--glob", "history.jsonl", "--glob", "!removed-*"];
  const args = ["--no-ignore", "--hidden", "--quiet", "--fixed-strings", "-e", name, "-e", encodeURI(name)];
  const { code } = await runRipgrep([...args, ...histories, chatsFolder], {}, () => () => true);
  // A failed search counts as a hit, so that no file is deleted by mistake.
  return code !== 1;
}
