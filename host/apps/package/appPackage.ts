import { createHash } from "node:crypto";
import { mkdir, writeFile } from "node:fs/promises";
import { dirname, join, posix } from "node:path";
import type { Readable } from "node:stream";
import { text } from "node:stream/consumers";
import { finished, pipeline } from "node:stream/promises";
import { promisify } from "node:util";
import yauzl, { type Entry, type Options, type ZipFile } from "yauzl";
import { hostText } from "../../../contract";
import { openToRead } from "../../disk/readFile";
import { MANIFEST_FILE, MAX_MANIFEST_BYTES, type Manifest, readManifest } from "./manifest";

/** The longest file name that operating systems allow. */
const MOST_NAME_BYTES = 255;
const MOST_PATH_BYTES = 1000;
const MOST_ENTRIES = 20_000;
const MOST_BYTES = 500 * 1024 * 1024;
const isLink = ({ externalFileAttributes }: Entry) =>
  ((externalFileAttributes >>> 16) & 0o170000) === 0o120000;

const isTooLong = (path: string) =>
  Buffer.byteLength(path) > MOST_PATH_BYTES ||
  path.split("/").some((name) => Buffer.byteLength(name) > MOST_NAME_BYTES);

export interface AppPackage {
  manifest: Manifest;
  hash: string;
}

/**
 * Reads the package of an app, which is a zip file. First checks the names and sizes of all files in it, then passes
 * each file to `take`.
 */
async function eachFile(
  path: string,
  take: (name: string, content: Readable, size: number) => Promise<unknown>,
) {
  // yauzl itself refuses names that lead out of the folder, such as "../a", and files with a false size.
  const zip = await promisify<string, Options, ZipFile>(yauzl.open)(path, {
    autoClose: false,
    strictFileNames: true,
  });
  try {
    if (zip.entryCount > MOST_ENTRIES) throw new Error(hostText("appPackageTooMany", { most: MOST_ENTRIES }));
    const entries: Entry[] = [];
    await new Promise((resolve, reject) =>
      zip
        .on("entry", (entry) => entries.push(entry))
        .on("end", resolve)
        .on("error", reject),
    );
    const files = entries.filter(({ fileName }) => !fileName.endsWith("/"));
    if (entries.some(isLink)) throw new Error(hostText("appPackageHasLink"));
    if (files.some(({ fileName }) => isTooLong(fileName))) throw new Error(hostText("appPackageLongName"));
    // The loop below finds a file and a folder with the same name, such as `a` and `a/b`. It only compares neighbours
    // in the sorted list. Zero bytes in place of the slashes make sure that `a/b` comes right after `a`.
    const paths = files
      .map(({ fileName }) => posix.normalize(fileName).toLowerCase().replaceAll("/", "\0"))
      .sort();
    for (const [index, path] of paths.entries()) {
      const next = paths[index + 1];
      if (next === path) throw new Error(hostText("appPackageSameNames"));
      if (next?.startsWith(`${path}\0`)) throw new Error(hostText("appPackageFileAndFolder"));
    }
    if (files.reduce((sum, file) => sum + file.uncompressedSize, 0) > MOST_BYTES)
      throw new Error(hostText("appPackageTooLarge"));
    const open = promisify<Entry, Readable>(zip.openReadStream.bind(zip));
    for (const file of files) await take(file.fileName, await open(file), file.uncompressedSize);
  } finally {
    zip.close();
  }
}

/** Checks a package without unpacking it. Error messages are shown to the user. */
export async function inspectPackage(path: string): Promise<AppPackage> {
  const names = new Set<string>();
  const hash = createHash("sha256");
  let json: string | undefined;
  try {
    for await (const chunk of (await openToRead(path)).createReadStream()) hash.update(chunk);
    await eachFile(path, async (name, content, size) => {
      names.add(name);
      if (name === MANIFEST_FILE && size <= MAX_MANIFEST_BYTES) json = await text(content);
      else await finished(content.resume());
    });
    if (json === undefined) throw new Error(hostText("appPackageNoManifest", { file: MANIFEST_FILE }));
  } catch (error) {
    const { message } = error as Error;
    const reason = /end of central directory/i.test(message) ? hostText("appPackageNoZip") : message;
    throw new Error(hostText("appPackageUnusable", { reason: reason.replace(/\.$/, "") }));
  }
  return { manifest: readManifest(json, (name) => names.has(name)), hash: hash.digest("hex") };
}

export const unpack = (path: string, folder: string): Promise<void> =>
  eachFile(path, async (name, content) => {
    const file = join(folder, name);
    await mkdir(dirname(file), { recursive: true });
    await pipeline(content, (pieces) => writeFile(file, pieces, { flag: "wx" }));
  });
