import { readdir } from "node:fs/promises";
import { basename, dirname, join } from "node:path";

/** Agents put the documents here that they make. The folder is hidden, and lies in the project. */
export const MADE_HERE = join(".vantre", "artifacts");

/** The user's own documents. They can lie anywhere. */
export const OWN_DOCUMENT = /\.(docx?|docm|odt|rtf|xlsx?|xlsm|ods|csv|tsv|pptx?|odp|pdf|md|txt|html?)$/i;

/** Those of them that Vantre's editor can change. */
export const TEXT_DOCUMENT = /\.(csv|tsv|md|txt|html?)$/i;

/** Documents that the user changes in an office program, since the editor can't. */
export const OFFICE_DOCUMENT = /\.(docx?|docm|odt|rtf|xlsx?|xlsm|ods|pptx?|odp)$/i;

/**
 * Finds those of the documents that the user has open in an office program. It then puts a file beside each, in whose name
 * Word leaves out the first letters of a longer one.
 */
export async function findOpenElsewhere(paths: readonly string[]): Promise<string[]> {
  const folders = new Map<string, ReadonlySet<string>>();
  for (const folder of new Set(paths.map(dirname)))
    folders.set(folder, new Set(await readdir(folder).catch(() => [])));
  return paths.filter((path) => {
    const name = basename(path);
    const signs = [`.~lock.${name}#`, ...[0, 1, 2].map((missing) => `~$${name.slice(missing)}`)];
    return signs.some((sign) => folders.get(dirname(path))?.has(sign));
  });
}

export const isOpenElsewhere = async (path: string): Promise<boolean> =>
  (await findOpenElsewhere([path])).length > 0;
