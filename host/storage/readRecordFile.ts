import { copyFile, readFile } from "node:fs/promises";
import { hostText, isRecord } from "../../contract";
import { patiently } from "./patiently";
import { rename } from "./rename";
import { replaceFile } from "./replaceFile";
import { type Fields, hasShape, soundFields } from "./shapes";

export const asideOf = (path: string) => `${path}.damaged-${new Date().toISOString().replaceAll(":", "-")}`;

/** Renames a damaged file, so that nothing overwrites it and its content can still be rescued. */
export async function moveAside(path: string, error: Error, reportDamage: (what: string) => void) {
  const aside = asideOf(path);
  await rename(path, aside);
  reportDamage(hostText("fileSetAside", { path, reason: error.message, aside }));
}

/**
 * Reads a JSON object from a file. If the file is missing or damaged, returns an empty object. Fields that don't fit
 * `shapes` are left out.
 */
export async function readRecordFile(
  path: string,
  reportDamage: (what: string) => void,
  shapes?: Fields,
): Promise<Record<string, unknown>> {
  let record: unknown;
  try {
    record = JSON.parse(await patiently(() => readFile(path, "utf8")));
    if (!isRecord(record)) throw new Error("it holds no record");
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT")
      await moveAside(path, error as Error, reportDamage);
    return {};
  }
  if (!shapes) return record;
  let isWhole = true;
  const sound = soundFields(record, shapes, () => {
    isWhole = false;
  });
  if (isWhole) return record;
  const aside = asideOf(path);
  await copyFile(path, aside);
  await replaceFile(path, JSON.stringify(sound), { mode: 0o600 });
  reportDamage(hostText("partsLeftOut", { path, aside }));
  return sound;
}

/**
 * Reads a JSON object from a file. If the object doesn't fit `shape`, the file counts as damaged: it's renamed, and
 * undefined is returned.
 */
export async function readWholeRecord<Stored>(
  path: string,
  reportDamage: (what: string) => void,
  shape: Fields,
): Promise<Stored | undefined> {
  try {
    const record: unknown = JSON.parse(await patiently(() => readFile(path, "utf8")));
    if (hasShape(record, shape)) return record as Stored;
    throw new Error("a field is missing or of the wrong kind");
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    if (code !== "ENOENT" && code !== "ENOTDIR") await moveAside(path, error as Error, reportDamage);
  }
}
