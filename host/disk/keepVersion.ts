import { existsSync } from "node:fs";
import { link, mkdir, readdir, readFile, rmdir, writeFile } from "node:fs/promises";
import { basename, dirname, join, parse, relative } from "node:path";
import { renameEntry } from "./editTree";

/** The folder for these versions, which lies beside the files. Lists of the user's documents leave it out. */
export const EARLIER_VERSIONS = "Earlier versions";

/** What a file has held, or the other name that it still has on the same disk. */
export type KeptContent = Buffer | { heldAs: string };

/**
 * Keeps the user's version of a file that is replaced or deleted. Its name contains the time at which the user saved
 * it, for example "Earlier versions/letter 2026-05-01 14.30.00.docx". If the version isn't the user's, `note` says so at the
 * end of the name, and `versionsOf` leaves it out. Returns what a notice says: the file's name, the version's place and its
 * whole path.
 */
export async function keepVersion(path: string, content: KeptContent, savedAt: number, note = "") {
  const { dir, base, name, ext } = parse(path);
  const saved = new Date(savedAt);
  const inOwnZone = new Date(saved.getTime() - saved.getTimezoneOffset() * 60_000).toISOString();
  const time = inOwnZone.slice(0, 19).replace("T", " ").replaceAll(":", ".");
  const last = (await versionsOf(path)).sort().at(-1);
  const isKept = last && Buffer.isBuffer(content) && content.equals(await readFile(last));
  const version = isKept ? last : join(dir, EARLIER_VERSIONS, `${name} ${time}${note}${ext}`);
  await mkdir(dirname(version), { recursive: true });
  // If the file exists, this version has been kept before.
  const keep = Buffer.isBuffer(content)
    ? writeFile(version, content, { flag: "wx" })
    : link(content.heldAs, version);
  await keep.catch((error) => {
    if (error.code !== "EEXIST") throw error;
  });
  return { name: base, version: relative(dirname(dir), version), path: version };
}

/** Returns the paths of the user's earlier versions that were kept of a file. */
export async function versionsOf(path: string): Promise<string[]> {
  const { dir, name, ext } = parse(path);
  const folder = join(dir, EARLIER_VERSIONS);
  const versions = await readdir(folder).catch(() => []);
  const time = " 2026-05-01 14.30.00";
  return versions
    .filter((version) => version.slice(0, -time.length - ext.length) === name)
    .map((version) => join(folder, version));
}

/** Returns where a version of the file `from` belongs once the file is at `to`. */
export const placeOfVersion = (version: string, from: string, to: string): string =>
  join(dirname(to), EARLIER_VERSIONS, parse(to).name + basename(version).slice(parse(from).name.length));

/**
 * Call this when a file was renamed or moved. Its earlier versions then stay beside it. `isTaken` is set if another renamed
 * file has its old name now.
 */
export async function moveVersions(from: string, to: string, isTaken = false): Promise<void> {
  const versions = await versionsOf(from);
  // A command may have put a new version of the file in its place, and only renamed the old one to keep it.
  if (versions.length === 0 || (existsSync(from) && !isTaken)) return;
  await mkdir(join(dirname(to), EARLIER_VERSIONS), { recursive: true });
  for (const version of versions) await renameEntry(version, placeOfVersion(version, from, to));
  // This fails if other files have versions there.
  await rmdir(dirname(versions[0])).catch(() => {});
}
