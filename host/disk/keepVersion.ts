import { existsSync } from "node:fs";
import { mkdir, readdir, readFile, rmdir, writeFile } from "node:fs/promises";
import { basename, dirname, join, parse } from "node:path";
import { renameEntry } from "./editTree";

/** The folder for these versions, which lies beside the files. Lists of the user's documents leave it out. */
export const EARLIER_VERSIONS = "Earlier versions";

/**
 * Keeps the user's version of a file that is replaced or deleted. Its name contains the time at which the user saved
 * it, for example "Earlier versions/letter 2026-05-01 14.30.00.docx". Returns this path, as seen from the file's folder.
 * If the version isn't the user's, `note` says so at the end of the name, and `versionsOf` leaves it out.
 */
export async function keepVersion(
  path: string,
  content: Buffer,
  savedAt: number,
  note = "",
): Promise<string> {
  const last = (await versionsOf(path)).sort().at(-1);
  if (last && content.equals(await readFile(last))) return join(EARLIER_VERSIONS, basename(last));
  const { name, ext } = parse(path);
  const saved = new Date(savedAt);
  const inOwnZone = new Date(saved.getTime() - saved.getTimezoneOffset() * 60_000).toISOString();
  const time = inOwnZone.slice(0, 19).replace("T", " ").replaceAll(":", ".");
  const version = join(EARLIER_VERSIONS, `${name} ${time}${note}${ext}`);
  await mkdir(join(dirname(path), EARLIER_VERSIONS), { recursive: true });
  // If the file exists, this version has been kept before.
  await writeFile(join(dirname(path), version), content, { flag: "wx" }).catch((error) => {
    if (error.code !== "EEXIST") throw error;
  });
  return version;
}

/** What a notice says of a kept version: the file's name, the version's place and its whole path. */
export const describeVersion = (path: string, version: string) => ({
  name: basename(path),
  version: join(basename(dirname(path)), version),
  path: join(dirname(path), version),
});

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
