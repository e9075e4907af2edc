import { constants, type Dirent } from "node:fs";
import { copyFile, cp, mkdir, readdir, rm, stat, utimes } from "node:fs/promises";
import { basename, join } from "node:path";
import type { ChatMessage } from "../../contract";
import { makeFolder } from "../chats/makeFolder";
import type { OpenChats } from "../chats/openChats";
import { staysInside } from "../disk/followLinks";
import { runRipgrep } from "../files/search/runRipgrep";
import type { Project } from "../storage/knownProjects";
import { withFreeName } from "./projectContext";

interface Move {
  from: Project;
  to: Project;
  /** the ids of the chat and of its agents' chats */
  chatIds: string[];
}

/** The files and folders that chats have made, on their way to another project. */
export interface MovingWorks {
  /** replaces the old paths of these files in the JSON of a chat */
  rename(text: string): string;
  /** deletes the originals, except for those that a chat in the old project still names */
  finish(): Promise<void>;
  /** deletes the copies if the chats couldn't be moved */
  undo(): Promise<void>;
}

interface Work {
  old: string;
  new: string;
  /** what must follow the name in a text; a folder's name without a slash can be a common word */
  ending: "" | "/";
}

const endingOf = (entry: Dirent) => (entry.isDirectory() ? "/" : "");

/**
 * Copies what the chats have made into the target project. No record lists these files, so a file is copied if an agent
 * has written its name in the chats.
 */
export async function copyWorks(
  chats: OpenChats,
  { from, to, chatIds }: Move,
  isLoose: boolean,
): Promise<MovingWorks> {
  const words = (
    await Promise.all(chatIds.map(async (id) => wordsOf((await chats.history(from, id)).messages)))
  ).join("\n");
  const artifacts = join(".vantre", "artifacts");
  // The scripts that make documents are copied too, since the agent uses them to make the next version.
  const places = [artifacts, join(artifacts, ".temp")];
  const works: Work[] = [];
  const undo = async () => {
    for (const work of works) await rm(work.new, { recursive: true, force: true });
  };
  try {
    // Chats without a project also put files at the top of their folder, where no user keeps documents.
    for (const place of isLoose ? [...places, ""] : places) {
      const [source, target] = [join(from.folder, place), join(to.folder, place)];
      if (!(await staysInside(source, from.folder)) || !(await staysInside(target, to.folder))) continue;
      for (const entry of await readdir(source, { withFileTypes: true }).catch(() => []))
        if (isNamed(entry, words)) {
          await makeFolder(target);
          const old = join(source, entry.name);
          const copy = await withFreeName(target, entry.name, (path) => copyNew(entry, old, path));
          works.push({ old, new: copy, ending: endingOf(entry) });
        }
    }
  } catch (error) {
    await undo();
    throw error;
  }
  return {
    rename: (text) => works.reduce(renameWork, text),
    undo,
    finish: async () => {
      for (const { old } of works)
        if (!(await isNamedElsewhere(chats.projectFolder(from), basename(old))))
          await rm(old, { recursive: true, force: true });
    },
  };
}

/** Returns what the agents wrote, without the results of tools, since these can name any file. */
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
  const { name } = entry;
  if (name.startsWith(".") || !(entry.isFile() || entry.isDirectory())) return false;
  const named = name + endingOf(entry);
  for (let at = words.indexOf(named); at >= 0; at = words.indexOf(named, at + 1))
    if (!/[\p{L}\p{N}._-]/u.test(words[at - 1] ?? "")) return true;
  return false;
}

/** Keeps the files' times, since the model is told which documents have changed since its last answer. */
async function copyNew(entry: Dirent, from: string, to: string): Promise<void> {
  if (entry.isDirectory()) {
    await mkdir(to);
    return cp(from, to, { recursive: true, preserveTimestamps: true });
  }
  await copyFile(from, to, constants.COPYFILE_EXCL);
  const { atime, mtime } = await stat(from);
  await utimes(to, atime, mtime);
}

function renameWork(text: string, work: Work): string {
  const inJson = (path: string) => JSON.stringify(path).slice(1, -1);
  let renamed = text.replaceAll(inJson(work.old), inJson(work.new));
  const [oldName, newName] = [work.old, work.new].map((path) => basename(path) + work.ending);
  if (oldName !== newName)
    for (const write of [inJson, encodeURI]) renamed = renamed.replaceAll(write(oldName), write(newName));
  return renamed;
}

async function isNamedElsewhere(chatsFolder: string, name: string): Promise<boolean> {
  const args = ["--no-ignore", "--hidden", "--quiet", "--fixed-strings", "-e", name, "-e", encodeURI(name)];
  const { code } = await runRipgrep([...args, "--glob", "history.jsonl", chatsFolder], {}, () => () => true);
  // A failed search counts as a hit, so that no file is deleted by mistake.
  return code !== 1;
}
