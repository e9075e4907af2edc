import { readdir } from "node:fs/promises";
import { homedir } from "node:os";
import { isAbsolute, parse, resolve, sep } from "node:path";
import { followLinks } from "../../disk/followLinks";
import { inFormOfSystem } from "../../disk/writtenPath";
import type { Project } from "../../storage/knownProjects";
import type { ChatPaths } from "../paths/chatPaths";
import type { AllowedCall } from "./commandGrants";
import { textOf } from "./programs";
import { SPECIAL, type Word } from "./readCommand";

const NOWHERE = inFormOfSystem("/dev/null");
/** `readCommand` puts this mark before each file pattern, such as `*.ts`. */
const PATTERN = `${SPECIAL}*`;
/**
 * If a path such as `src/*` matches more files than this, they aren't checked, and the path counts as leading
 * out of the project.
 */
const MOST_MATCHES = 2000;

export interface Surroundings {
  project: Pick<Project, "folder">;
  paths: Pick<ChatPaths, "placeOutside" | "isOpenToRead">;
}

/**
 * The user has allowed the programs that a command calls. This tells whether the command could still reach
 * places outside the project. It returns true if in doubt.
 */
export async function leadsOut(
  allowed: AllowedCall[],
  { project: { folder: projectDir }, paths }: Surroundings,
): Promise<boolean> {
  const isOutside = async (path: string): Promise<boolean> => {
    const place = path === NOWHERE ? null : await paths.placeOutside(path);
    return place !== null && !(await paths.isOpenToRead(place));
  };
  const isOwn = async (folder: string) => folder === projectDir || folder === (await followLinks(projectDir));
  // All folders in which the shell may be by now, since an earlier `cd` may have failed. `folders` are those
  // in which the current call may run: after `cd a &&`, that can only be `a`.
  const possible = new Set([projectDir]);
  let folders = [projectDir];
  for (const { call, seen } of allowed) {
    if (call.separatorBefore !== "&&") folders = [...possible];
    const name = call.words[call.program].meaning;
    const text = textOf(call);
    // The words before `seen` aren't checked, since the user has seen and allowed them. Nor is a search
    // pattern, a script or what `echo` prints, since these aren't paths.
    const isPrinted = ({ meaning }: Word) => name === "echo" && !meaning.includes(SPECIAL);
    const named = call.words.slice(seen).filter((word) => word !== text && !isPrinted(word));
    // Git runs programs that a repository's settings name. So it may only run in the project's folder, unless the user
    // has allowed the whole command line.
    if (
      /(^|\/)git$/.test(name) &&
      Number.isFinite(seen) &&
      (await Promise.all(folders.map(isOwn))).includes(false)
    )
      return true;
    // A pattern such as `*` may match a file named `--pre=sh`, which the program would take for an option.
    if (named.some(({ meaning }) => /^-*\0\*/.test(meaning)) && (await haveOptions(folders))) return true;
    for (const place of named.flatMap((word) => placesIn(word, projectDir)))
      for (const folder of folders) {
        const found = place === undefined ? undefined : await placesOf(wayTo(folder, place));
        if (!found) return true;
        for (const path of found) if (await isOutside(path)) return true;
      }
    if (name !== "cd") continue;
    const [target] = placesIn(call.words[call.program + 1] ?? { meaning: `${SPECIAL}~` }, projectDir);
    if (target === undefined || target.includes(PATTERN)) return true;
    // After a `cd` into a link, the shell and other programs understand ".." differently, so both places are checked.
    const ways = folders.flatMap((folder) => [resolve(folder, target), followLinks(wayTo(folder, target))]);
    folders = [...new Set(await Promise.all(ways))];
    for (const folder of folders) possible.add(folder);
  }
  return false;
}

async function haveOptions(folders: string[]): Promise<boolean> {
  const names = await Promise.all(folders.map((folder) => readdir(folder).catch(() => [])));
  return names.flat().some((name) => name.startsWith("-"));
}

/**
 * Joins a folder and a path, but doesn't resolve "..". If `link` is a link to a folder, `link/..` means the parent of
 * that folder, and not the folder that contains the link.
 */
const wayTo = (folder: string, path: string): string => (isAbsolute(path) ? path : folder + sep + path);

/** The paths that a word may name. Undefined stands for a path that is only known when the command runs. */
function placesIn({ meaning }: { meaning: string }, projectDir: string): (string | undefined)[] {
  const values: Record<string, string> = { PWD: ".", VANTRE_PROJECT: projectDir, HOME: homedir(), "?": "0" };
  const text = meaning
    .replace(/\0["$]\{(PWD|VANTRE_PROJECT|HOME|\?)\}/g, (_all, name) => values[name])
    .replace(/(^|[=:])\0~(?=\/|$)/g, (_all, before) => before + homedir());
  if (/\0["$]|(^|[=:])\0~/.test(text)) return [undefined];
  const plain = text.replaceAll(`${SPECIAL}~`, "~");
  const value = /=(.*)/s.exec(plain)?.[1];
  if (!plain.startsWith("-")) return (value ? [plain, value] : [plain]).map(inFormOfSystem);
  const named = value ?? /(\/|\.\.).*/s.exec(plain)?.[0];
  return named ? [inFormOfSystem(named)] : [];
}

/** Returns the places that a path with patterns may match, or undefined if there are too many. */
async function placesOf(path: string): Promise<string[] | undefined> {
  if (!path.includes(PATTERN)) return [path];
  const { root } = parse(path);
  const names = path.slice(root.length).split(sep);
  let places = [root];
  for (const [index, name] of names.entries()) {
    const [begin, ...marks] = name.split(PATTERN);
    const isLast = index === names.length - 1;
    const next: string[] = [];
    for (const place of places)
      if (!marks.length) next.push(place + sep + name);
      // If `src` lies in the project, so do the files that `src/*` matches. Only the links among them may lead
      // elsewhere, so only these are checked.
      else
        for (const entry of await readdir(place, { withFileTypes: true }).catch(() => []))
          if (entry.name.startsWith(begin) && (!isLast || entry.isSymbolicLink()))
            next.push(place + sep + entry.name);
    if (next.length > MOST_MATCHES) return undefined;
    places = isLast && marks.length ? [...places, ...next] : next;
  }
  return places;
}
