import { rename as renameOnce } from "node:fs/promises";
import { patiently } from "./patiently";

/**
 * Renames a file or folder, even onto an existing file. On Windows, waits until other programs have closed the file.
 */
export const rename = (from: string, to: string): Promise<void> => patiently(() => renameOnce(from, to));
