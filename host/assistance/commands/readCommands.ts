import { readdir, readFile } from "node:fs/promises";
import { basename, join } from "node:path";
import type { SlashCommand } from "../../../contract";
import { staysInside } from "../../files/disk/followLinks";
import { readCommandFile } from "./commandFile";
import type { CommandFolder } from "./commandFolders";

/** Those that the program carries out itself; they work in every chat, also without a project. */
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

/** A name as it can be typed behind the slash. */
const NAME = /^[A-Za-z][\w-]*$/;

export async function readCommands(folders: CommandFolder[]): Promise<SlashCommand[]> {
  const found = [...BUILT_IN, ...(await Promise.all(folders.map(readFolder))).flat()];
  const names = new Set<string>();
  return found.filter(({ name }) => !names.has(name.toLowerCase()) && names.add(name.toLowerCase()));
}

async function readFolder({
  path,
  source,
  ending,
  project,
  isShipped,
}: CommandFolder): Promise<SlashCommand[]> {
  if (project && !(await staysInside(path, project))) return [];
  const files = await readdir(path, { recursive: true }).catch(() => [] as string[]);
  const commands = files.sort().map(async (file) => {
    const name = basename(file, ending);
    if (!file.endsWith(ending) || !NAME.test(name)) return [];
    const filePath = join(path, file);
    if (project && !(await staysInside(filePath, project))) return [];
    const text = await readFile(filePath, "utf8").catch(() => null);
    return text === null ? [] : [{ ...readCommandFile(name, filePath, source, text), isShipped }];
  });
  return (await Promise.all(commands)).flat();
}
