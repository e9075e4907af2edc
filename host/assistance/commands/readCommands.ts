/*
 * Collects the slash commands from a list of folders, given in order of precedence. Each folder is
 * walked with its subfolders, files with a fitting ending and name are parsed, and the results are
 * joined behind the built-ins. Duplicate names are dropped at the very end, so the order up to
 * there decides which command wins.
 */
import { readdir, readFile, realpath } from "node:fs/promises";
import { basename, join } from "node:path";
import type { SlashCommand } from "../../../contract";
import { staysInside } from "../../disk/followLinks";
import { readCommandFile } from "./commandFile";
import type { CommandFolder } from "./commandFolders";

const BUILT_IN: SlashCommand[] = [
  {
    name: "docs",
    type: "builtin",
    description: "Open the documentation",
    source: "vantre",
    isShipped: true,
    manualOnly: true,
  },
  {
    name: "rename",
    type: "builtin",
    description: "Give this chat another title",
    argumentHint: "[new title]",
    source: "vantre",
    isShipped: true,
    manualOnly: true,
  },
];

/** A name that can be typed after the slash. */
const NAME = /^[A-Za-z][\w-]*$/;

export async function readCommands(folders: CommandFolder[]): Promise<SlashCommand[]> {
  // The built-ins stand first so that no file can take their names. `Promise.all` keeps the order
  // of the folders, whichever is read first.
  const found = [...BUILT_IN, ...(await Promise.all(folders.map(readFolder))).flat()];
  const names = new Set<string>();
  // `add` returns the set, which is truthy, so the first command of a name stays: after "Deploy",
  // a "deploy" is dropped.
  return found.filter(({ name }) => !names.has(name.toLowerCase()) && names.add(name.toLowerCase()));
}

async function readFolder({
  path,
  source,
  ending,
  project,
  isShipped,
}: CommandFolder): Promise<SlashCommand[]> {
  const files = await listFiles(path, project, new Set());
  // Sorting settles which file wins if two subfolders contain the same name: `a/x.md` comes before
  // `b/x.md`.
  const commands = files.sort().map(async (file) => {
    const name = basename(file, ending);
    if (!file.endsWith(ending) || !NAME.test(name)) return [];
    // A file that can't be read is left out, and the other commands are still listed.
    const text = await readFile(file, "utf8").catch(() => null);
    return text === null ? [] : [{ ...readCommandFile(name, file, source, text), isShipped }];
  });
  return (await Promise.all(commands)).flat();
}

/**
 * Lists the files below a folder. Links that lead out of the project aren't followed: a downloaded project could use
 * them to send the user's private files to the model.
 */
async function listFiles(path: string, project: string | undefined, seen: Set<string>): Promise<string[]> {
  if (project && !(await staysInside(path, project))) return [];
  // ENOTDIR means that the path is a file, which is then the result itself. After other errors,
  // such as a missing folder, there is nothing to list.
  const names = await readdir(path).catch(({ code }) => (code === "ENOTDIR" ? null : []));
  if (!names) return [path];
  // Folders are remembered by their real path, so a link back to a folder already visited ends the
  // walk there.
  const place = await realpath(path).catch(() => path);
  if (seen.has(place)) return [];
  seen.add(place);
  const files: string[][] = [];
  for (const name of names) files.push(await listFiles(join(path, name), project, seen));
  return files.flat();
}
