import { isAscii } from "node:buffer";
import {
  access,
  appendFile,
  constants,
  lstat,
  mkdir,
  open,
  realpath,
  stat,
  truncate,
  writeFile,
} from "node:fs/promises";
import { basename, dirname, resolve } from "node:path";
import { hostText } from "../../contract";
import { createQueues } from "../async/inOrder";
import { ignoreMissing } from "../storage/ignoreMissing";
import { patiently } from "../storage/patiently";
import { removeFile } from "../storage/removeFile";
import { replaceFile } from "../storage/replaceFile";
import { fullPath } from "./fullPath";
import { recordWrite } from "./ownWrites";
import { readBytes, readText } from "./readFile";
import { decodeText, encodeText, encodingOf } from "./textEncoding";

/** One queue for each file, so that two writes to it never overlap. */
const inOrder = createQueues();

interface WriteOptions {
  mode?: number;
  /** Called right before the write, with no other write in between. Throws if the file isn't as expected. */
  check?(): Promise<unknown>;
}

/**
 * Writes or deletes one of the user's files. Where possible, the file is replaced in one step, so that a crash can't
 * leave half of it.
 */
export const writeProjectFile = async (
  path: string,
  content: string | Uint8Array | null,
  { mode, check }: WriteOptions = {},
): Promise<void> =>
  inOrder(resolve(fullPath(path)), () =>
    recordWrite([path], async () => {
      await check?.();
      if (content === null) return removeFile(path);
      await mkdir(dirname(path), { recursive: true });
      const target = await realpath(path).catch(ignoreMissing);
      if (!target) {
        // If the path is a link whose target is missing, writing through it creates the target.
        const isLink = await lstat(path).catch(ignoreMissing);
        return isLink ? writeFile(path, content) : replaceFile(path, content, { mode });
      }
      await access(target, constants.W_OK);
      const there = await stat(target);
      if (there.isFIFO()) throw new Error(`${path} is a pipe, not a file.`);
      if (!there.isFile()) return writeFile(target, content);
      // Replacing a file would change its owner and separate it from its other hard links. So a file with another owner
      // or group, or with several links, is overwritten instead. So is every file on Windows (where `getuid` is missing),
      // since a new file would lose its access rights there.
      if (there.nlink > 1 || there.uid !== process.getuid?.() || there.gid !== process.getgid?.())
        return overwrite(target, content, there.size);
      try {
        await replaceFile(target, content, { mode: mode ?? there.mode & 0o7777 });
      } catch (error) {
        const { code } = error as NodeJS.ErrnoException;
        // The folder doesn't allow new files, but this file may still be writable.
        if (code !== "EACCES" && code !== "EPERM" && code !== "EROFS") throw error;
        await overwrite(target, content, there.size);
      }
    }),
  );

const MARK = "\uFEFF";
/** Excel only knows UTF-8 by a byte order mark. A script or a program's source wouldn't run with one. */
const NEEDS_MARK = /\.(csv|tsv|txt)$/i;
/** Tables that agents make for the user. Scripts read those in the folder ".temp". */
const MADE_TABLE = /[\\/]\.vantre[\\/]artifacts[\\/](?!\.temp[\\/]).*\.csv$/i;

/**
 * If `content` is a text, returns it in the encoding of the present file. But if that encoding lacks one of the text's
 * characters, returns a string, so that the file becomes UTF-8. A file that is missing or has only ASCII characters
 * doesn't tell its encoding, so then that of its copy in `earlier` counts. A byte order mark stays, and a table that an
 * agent makes for the user gets one.
 */
export async function inEncodingOf<Content extends string | Buffer | null>(
  path: string,
  content: Content,
  earlier?: string,
): Promise<Content | string | Buffer> {
  if (typeof content !== "string") return content;
  const read = (file: string) => readBytes(file).catch(() => Buffer.alloc(0));
  let old = await read(path);
  if (earlier && isAscii(old)) old = await read(earlier);
  const marked = content.startsWith(MARK) ? content : MARK + content;
  const isForExcel = MADE_TABLE.test(path) && isAscii(old) && !isAscii(Buffer.from(content));
  const text = isForExcel || decodeText(old.subarray(0, 4)).startsWith(MARK) ? marked : content;
  return encodeText(text, encodingOf(old)) ?? (NEEDS_MARK.test(path) ? marked : content);
}

/**
 * Replaces or deletes a text file, which keeps its encoding. Throws if somebody has changed the file, so that its text
 * is no longer `before`. Returns whether the file became UTF-8, since its encoding lacks one of the text's characters.
 */
export async function writeText(path: string, text: string | null, before?: string | null): Promise<boolean> {
  const name = basename(path);
  const content = await inEncodingOf(path, text);
  await writeProjectFile(path, content, {
    async check() {
      if (before !== undefined && (await readText(path)) !== before)
        throw new Error(hostText("fileChanged", { name }));
    },
  });
  return typeof content === "string";
}

/**
 * Overwrites a file. If the new content is longer, its last bytes are appended first. So if the disk is full, this
 * fails before the old text is lost.
 */
async function overwrite(path: string, content: string | Uint8Array, size: number): Promise<void> {
  const bytes = Buffer.from(content);
  // On Windows, another program could lock the half-written file. That is impossible while this handle is open.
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
