import {
  access,
  appendFile,
  constants,
  lstat,
  mkdir,
  open,
  realpath,
  rm,
  stat,
  truncate,
  writeFile,
} from "node:fs/promises";
import { basename, dirname, resolve } from "node:path";
import { hostText } from "../../contract";
import { createQueues } from "../async/inOrder";
import { patiently } from "../storage/patiently";
import { replaceFile } from "../storage/replaceFile";
import { fullPath } from "./fullPath";
import { readText } from "./readFile";

/** For `check`: throws unless the file still holds the text that the new one goes on from. */
export async function expectText(path: string, text: string | null): Promise<void> {
  if ((await readText(path)) !== text) throw new Error(hostText("fileChanged", { name: basename(path) }));
}

/** Each file's writes follow one another, whoever asks for them. */
const inOrder = createQueues();

interface WriteOptions {
  mode?: number;
  /** Throws if the file isn't what the writer takes it for. No other write comes between this and its own. */
  check?(): Promise<unknown>;
}

/**
 * Writes a file of the user whole or not at all, through symbolic links and with its permissions, and
 * makes the folders that are missing. Null deletes it; one that isn't there stays away.
 */
export const writeProjectFile = async (
  path: string,
  content: string | Uint8Array | null,
  { mode, check }: WriteOptions = {},
): Promise<void> =>
  inOrder(resolve(fullPath(path)), async () => {
    await check?.();
    if (content === null) return rm(path, { force: true });
    await mkdir(dirname(path), { recursive: true });
    const target = await realpath(path).catch(missingAsNull);
    if (target === null) {
      // A link to nothing gets its target made.
      const isLink = await lstat(path).catch(missingAsNull);
      return isLink ? writeFile(path, content) : replaceFile(path, content, { mode });
    }
    await access(target, constants.W_OK);
    const there = await stat(target);
    if (there.isFIFO()) throw new Error(`${path} is a pipe, not a file.`);
    if (!there.isFile()) return writeFile(target, content);
    // A file with further names, or of another owner, must stay the same file. On Windows that holds for all: a new
    // one would lose who may read and write it.
    if (there.nlink > 1 || there.uid !== process.getuid?.()) return overwrite(target, content, there.size);
    try {
      await replaceFile(target, content, { mode: mode ?? there.mode & 0o7777 });
    } catch (error) {
      const { code } = error as NodeJS.ErrnoException;
      // The folder takes no new file, but this one may be written.
      if (code !== "EACCES" && code !== "EPERM" && code !== "EROFS") throw error;
      await overwrite(target, content, there.size);
    }
  });

/** What the file grows by is written first, so that a full disk fails before anything of it is lost. */
async function overwrite(path: string, content: string | Uint8Array, size: number): Promise<void> {
  const bytes = Buffer.from(content);
  // While it's open for writing, no other program can lock it and leave it half written.
  const file = await patiently(() => open(path, constants.O_WRONLY));
  try {
    if (bytes.length > size)
      await appendFile(path, bytes.subarray(size)).catch(async (error) => {
        await truncate(path, size);
        throw error;
      });
    await writeFile(path, bytes, { flag: constants.O_WRONLY });
    await truncate(path, bytes.length);
  } finally {
    await file.close();
  }
}

function missingAsNull(error: NodeJS.ErrnoException): null {
  if (error.code === "ENOENT") return null;
  throw error;
}
