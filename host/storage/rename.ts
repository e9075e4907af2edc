import { rename as renameOnce } from "node:fs/promises";
import { patiently } from "./patiently";

/**
 * Renames a file or folder. If a file with the new name exists, it is replaced. On Windows, this waits a few seconds
 * for other programs to close the file.
 */
export const rename = (from: string, to: string): Promise<void> => patiently(() => renameOnce(from, to));
