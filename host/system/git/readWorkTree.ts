import { randomUUID } from "node:crypto";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { isBinary } from "../../disk/textEncoding";
import { literal } from "./paths";
import { runGit } from "./runGit";

/** Where Git holds a file's committed content. */
export interface CommittedFile {
  object: string;
  /** relative to the repository */
  path: string;
  mode: number;
}

export interface WorkTree {
  /** Something else after each commit, checkout, stash or merge with conflicts. */
  version: string;
  /** how often something was put away with `git stash` */
  stashes: number;
  /** All files that aren't as in the latest commit, by their absolute path. A file that isn't in it has null. */
  changed: Map<string, CommittedFile | null>;
}

/** So much is listed. Where more files are changed, something was unpacked, or lacks its line in `.gitignore`. */
const MOST_LISTED_BYTES = 1_000_000;
const STATUS = "status --porcelain=v2 --branch --no-ahead-behind --show-stash -z -uall --no-renames -- .";
const NO_OBJECT = /^0+$/;
const RUNNABLE = "100755";
/** The first letters of modes: a file, and no file at all. Links and submodules have others. */
const IS_FILE = /^(100|000)/;

/**
 * Lists what has changed in a folder of the repository. Folders with a name in `except` are left out. Returns nothing if
 * about `most` files have changed, since working through thousands would hold the host.
 */
export async function readWorkTree(
  root: string,
  folder: string,
  except: readonly string[],
  most: number,
  limitMs: number,
): Promise<WorkTree | undefined> {
  const args = [...STATUS.split(" "), ...except.map((name) => `:(exclude,glob)**/${name}/**`)];
  const status = await runGit("unasked", folder, args, { limitMs, mostBytes: MOST_LISTED_BYTES });
  const entries = status.split("\0");
  if (entries.length > most) return undefined;
  const changed: WorkTree["changed"] = new Map();
  const version = new Set<string>();
  let stashes = 0;
  for (const entry of entries) {
    const [kind, , , inHead, , inFolder, object] = entry.split(" ", 7);
    if (/^# (branch\.oid|stash)/.test(entry)) version.add(entry);
    if (entry.startsWith("# stash ")) stashes = Number(entry.slice("# stash ".length));
    if (kind === "u") version.add("conflicts");
    // A file that `git rm --cached` has taken out of Git is listed twice, first with its committed content.
    else if (kind === "?" && !entry.endsWith("/")) {
      const path = join(root, entry.slice(2));
      changed.set(path, changed.get(path) ?? null);
    } else if (kind === "1" && IS_FILE.test(inHead) && IS_FILE.test(inFolder)) {
      const path = entry.split(" ").slice(8).join(" ");
      const mode = inHead === RUNNABLE ? 0o755 : 0o644;
      changed.set(join(root, path), NO_OBJECT.test(object) ? null : { object, path, mode });
    }
  }
  return { version: [...version].join(), stashes, changed };
}

/**
 * Reads the committed contents of files as they were in the project's folder, for example with the line ends of Windows,
 * or from Git LFS. Leaves out files that can't be read. The maps' keys are the same.
 */
export async function readCheckedOut(
  root: string,
  files: ReadonlyMap<string, CommittedFile>,
): Promise<Map<string, Uint8Array>> {
  const contents = new Map<string, Buffer>();
  // Git is given one path on each line.
  const asked = [...files].filter(([, { path }]) => !path.includes("\n"));
  if (asked.length === 0) return contents;
  let output: Buffer = Buffer.alloc(0);
  // Git tells the size of the committed content, and not of what it writes. So a name that it doesn't know ends each one.
  const end = randomUUID();
  await runGit("unasked", root, ["cat-file", "--batch", "--filters"], {
    input: asked.map(([, { object, path }]) => `${object} ${path}\n${end}\n`).join(""),
    decode: (bytes) => {
      output = bytes;
      return "";
    },
  });
  let place = 0;
  for (const [key, { path }] of asked) {
    const begin = output.indexOf("\n", place) + 1;
    const size = Number(output.toString("latin1", place, begin).split(" ")[2]);
    const next = output.indexOf(`\n${end}`, begin - 1);
    const content = output.subarray(begin, next);
    if (content.length === size) contents.set(key, content);
    else if (size >= 0) contents.set(key, await inPresentLineEnds(join(root, path), content));
    place = output.indexOf("\n", next + 1) + 1;
  }
  return contents;
}

/**
 * Returns the inode numbers that these files had when Git last looked at them, which is also known of a file that is gone.
 * The keys are the last 32 bits of the numbers, since Git keeps no more. The values are the files' absolute paths.
 */
export async function readNumbers(
  root: string,
  files: ReadonlyMap<string, CommittedFile>,
): Promise<Map<number, string>> {
  const names = Array.from(files.values(), ({ path }) => literal(path));
  if (!names.length) return new Map();
  const listed = await runGit("unasked", root, ["ls-files", "--debug", "-z", "--", ...names]);
  const found = listed.matchAll(/([^\0]+)\0(?: .*\n)*? .*\tino: (\d+)\n(?: .*\n)*/g);
  return new Map(Array.from(found, ([, path, number]) => [Number(number), join(root, path)]));
}

/** With `core.autocrlf`, Git makes Windows line ends, but also takes a file that has none for unchanged. */
async function inPresentLineEnds(path: string, content: Buffer): Promise<Buffer> {
  const present = await readFile(path).catch(() => null);
  if (!present || present.includes("\r\n") || isBinary(content)) return content;
  return Buffer.from(content.toString("latin1").replaceAll("\r\n", "\n"), "latin1");
}
