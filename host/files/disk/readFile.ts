import { readFile, stat } from "node:fs/promises";
import { contentType } from "../../server/contentType";

const isMissing = (error: unknown) => (error as NodeJS.ErrnoException).code === "ENOENT";

/** Null for a missing file; everything else that goes wrong is an error. */
export async function readText(path: string): Promise<string | null> {
  try {
    return await readFile(path, "utf8");
  } catch (error) {
    if (isMissing(error)) return null;
    throw error;
  }
}

/** More would hold up everything else that goes to the window. */
const LARGEST_DATA_URL = 32 * 1024 * 1024;

export async function readAsDataUrl(path: string): Promise<string> {
  const { size } = await stat(path);
  if (size > LARGEST_DATA_URL)
    throw new Error(`This file has ${Math.round(size / 2 ** 20)} MB, which is too large for a preview.`);
  const type = contentType(path).split(";")[0];
  return `data:${type};base64,${(await readFile(path)).toString("base64")}`;
}

/** Null when there is no such file, or nothing can be told of it. */
export const fileFacts = (path: string): Promise<{ size: number; modifiedAt: number } | null> =>
  stat(path).then(
    ({ size, mtimeMs }) => ({ size, modifiedAt: mtimeMs }),
    () => null,
  );

export const isFolder = (path: string): Promise<boolean> =>
  stat(path).then(
    (stats) => stats.isDirectory(),
    () => false,
  );
